#pragma once
// All transfers of one thread share one libcurl multi handle, and with it connections and resolved names. Its sockets
// are gathered in one epoll descriptor. There is no thread behind it: whoever waits first for an answer drives the
// transfers of all, the others park, and one of them takes over when the driver has its answer.
#include <curl/curl.h>

#include "lib/runtime/runtime.h"

namespace http {

struct Transfer {
  CURL* easy = nullptr;
  runtime::Clock::duration idle_timeout{};  // 0: no limit
  runtime::Deadline last_activity = runtime::Clock::now();

  bool is_done = false;
  CURLcode result = CURLE_OK;
  runtime::Parker parker = {};

  runtime::Deadline idle_deadline() const {
    return idle_timeout.count() ? last_activity + idle_timeout : runtime::never;
  }
};

class Transfers {
 public:
  static Transfers& of_this_thread();
  // Returns when the transfer has ended, with its result, or has been idle for too long. Without descriptors for the
  // multi handle it fails at once, and the next one tries to get them again.
  void perform(Transfer& transfer);

  ~Transfers() { tear_down(); }

 private:
  bool set_up();
  void tear_down();
  void wait(Transfer& transfer);
  void drive_until_done(Transfer& transfer);
  void handle_events();
  void finish_ended_transfers();
  static int watch_socket(CURL*, curl_socket_t socket, int what, void* self, void* is_known);
  static int set_timer(CURLM*, long milliseconds, void* self);

  CURLM* multi_ = nullptr;
  int epoll_ = -1, timer_ = -1;
  bool is_driven_ = false;
  std::vector<Transfer*> under_way_;
};

}  // namespace http
