#pragma once
// The server as others reach it, over HTTP. Its alerts come to the test.
#include <condition_variable>
#include <thread>

#include "service/web/lumora_web/testing/test_server.h"

class RunningServer : public TestServer {
 public:
  RunningServer();
  ~RunningServer();

  std::string url() const { return "http://" + server_->address(); }
  // Returns when that many alerts have come, or after ten seconds what has come.
  std::vector<NotificationDetails> wait_for_pages(size_t count) const;

 private:
  mutable std::mutex mutex_;
  mutable std::condition_variable paged_;
  std::vector<NotificationDetails> pages_;
  std::unique_ptr<http::Server> server_;
  std::thread server_thread_, pager_thread_;
};
