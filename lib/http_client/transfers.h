#pragma once
// All transfers of one thread share a libcurl multi handle, and with it open connections and resolved names. One epoll
// descriptor contains all of its sockets.
//
// There is no additional thread. One of the waiting tasks drives the transfers of all tasks, while the others are
// parked. When its own response is complete, another task takes over.
#include <curl/curl.h>

#include "lib/runtime/runtime.h"

namespace http {

struct Transfer {
  CURL* easy = nullptr;
  runtime::Clock::duration idle_timeout{};  // 0 means no limit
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
  // Waits until the transfer has ended or was idle for too long, and sets its result. If there are no descriptors left
  // for the multi handle, the transfer fails at once, and the next one tries again to create the handle.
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
