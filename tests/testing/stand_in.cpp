#include "tests/testing/stand_in.h"

StandIn::StandIn()
    : server_(
          http::Server::bind({.address = "127.0.0.1:0", .workers = 1}, [this](auto& r) { return receive(r); }).value()),
      thread_([this] { server_.run(); }) {}

StandIn::~StandIn() {
  server_.stop(std::chrono::milliseconds(0));
  thread_.join();
}

std::string StandIn::url() const { return "http://" + server_.address(); }

void StandIn::answer(std::string method, std::string path, http::Response response) {
  answer(std::move(method), std::move(path), [response](auto&) { return response; });
}

void StandIn::answer(std::string method, std::string path, Handler handler) {
  std::lock_guard lock(mutex_);
  answers_[{std::move(method), std::move(path)}].push_back(std::move(handler));
}

http::Response StandIn::receive(http::Request& request) {
  constexpr size_t largest_body = 1 << 30;
  auto body = request.read_body(largest_body);
  if (!body) return {.status = body.error().status(), .body = body.error().message};
  ReceivedRequest received{request.method, request.path, request.query, request.headers, *std::move(body)};

  Handler handler = [](auto&) { return http::Response{.status = 404, .body = "The test expected no such request."}; };
  {
    std::lock_guard lock(mutex_);
    if (auto found = answers_.find({received.method, received.path}); found != answers_.end()) {
      auto& answers = found->second;
      handler = answers.front();
      if (answers.size() > 1) answers.pop_front();
    }
    requests_.push_back(received);
  }
  received_.notify_all();
  return handler(received);
}

std::vector<ReceivedRequest> StandIn::requests() const {
  std::lock_guard lock(mutex_);
  return requests_;
}

std::vector<ReceivedRequest> StandIn::wait_for_requests(size_t count) const {
  std::unique_lock lock(mutex_);
  received_.wait_for(lock, std::chrono::seconds(10), [&] { return requests_.size() >= count; });
  return requests_;
}
