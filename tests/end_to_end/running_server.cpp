#include "tests/end_to_end/running_server.h"

#include "service/web/lumora_web/http_server/serve.h"

RunningServer::RunningServer() {
  state->pager = Pager({}, [this](const PagerSettings&, const NotificationDetails& page) -> Result<void> {
    std::lock_guard lock(mutex_);
    pages_.push_back(page);
    paged_.notify_all();
    return {};
  });
  server_ = std::make_unique<http::Server>(
      must(http::Server::bind({.address = "127.0.0.1:0", .workers = 2}, http_application(*state))));
  server_thread_ = std::thread([this] { server_->run(); });
  pager_thread_ = std::thread([this] { state->pager.run_worker(); });
}

RunningServer::~RunningServer() {
  server_->stop(std::chrono::milliseconds(0));
  state->pager.shutdown_worker();
  server_thread_.join();
  pager_thread_.join();
}

std::vector<NotificationDetails> RunningServer::wait_for_pages(size_t count) const {
  std::unique_lock lock(mutex_);
  paged_.wait_for(lock, std::chrono::seconds(10), [&] { return pages_.size() >= count; });
  return pages_;
}
