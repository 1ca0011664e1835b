#pragma once
// A server that tests call over HTTP, like its users. It collects its alerts for the test.
#include <condition_variable>
#include <thread>

#include "service/web/lumora_web/testing/test_server.h"

class RunningServer : public TestServer {
 public:
  RunningServer();
  ~RunningServer();

  std::string url() const { return "http://" + server_->address(); }
  void stop() { server_->stop(); }  // requests in progress may still finish
  // Waits until this many alerts have arrived, but no longer than ten seconds, and returns those that have.
  std::vector<NotificationDetails> wait_for_pages(size_t count) const;

 private:
  mutable std::mutex mutex_;
  mutable std::condition_variable paged_;
  std::vector<NotificationDetails> pages_;
  std::unique_ptr<http::Server> server_;
  std::thread server_thread_, pager_thread_;
};
