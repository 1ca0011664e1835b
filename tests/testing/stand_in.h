#pragma once
// An HTTP service of somebody else's, as a test needs it: the test says what it answers and reads what it was sent.
//
//   StandIn service;
//   service.answer("POST", "/v1/alerts", {.status = 201, .body = "{}"});
//   ... the code under test, with service.url() as the base address ...
//   EXPECT_EQ(service.requests()[0].body, "...");
#include <condition_variable>
#include <deque>
#include <map>
#include <thread>

#include "lib/http_server/http_server.h"

struct ReceivedRequest {
  std::string method, path, query;
  http::Headers headers;
  std::string body;
};

class StandIn {
 public:
  StandIn();
  ~StandIn();

  std::string url() const;  // http://127.0.0.1:PORT

  // Several answers for one method and path are given one after the other; the last one stays. The path is compared
  // as it was sent, without its query. Everything else gets 404 and is listed in requests() as well.
  void answer(std::string method, std::string path, http::Response response);
  void answer(std::string method, std::string path, std::function<http::Response(const ReceivedRequest&)> handler);

  std::vector<ReceivedRequest> requests() const;
  // For work done in the background: returns when that many requests have come, or after ten seconds what has come.
  std::vector<ReceivedRequest> wait_for_requests(size_t count) const;

 private:
  using Handler = std::function<http::Response(const ReceivedRequest&)>;
  http::Response receive(http::Request& request);

  mutable std::mutex mutex_;
  mutable std::condition_variable received_;
  std::map<std::pair<std::string, std::string>, std::deque<Handler>> answers_;
  std::vector<ReceivedRequest> requests_;
  http::Server server_;
  std::thread thread_;
};
