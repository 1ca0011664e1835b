#pragma once
// Stands in for a third-party HTTP service. The test sets its responses and reads the requests that it received.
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

  // Sets the response to a method and path. If this is called several times for the same ones, the responses are given
  // one after the other, and the last one is repeated. The path is compared as it was sent, without its query. All
  // other requests get 404, and are listed in requests() as well.
  void answer(std::string method, std::string path, http::Response response);
  void answer(std::string method, std::string path, std::function<http::Response(const ReceivedRequest&)> handler);

  std::vector<ReceivedRequest> requests() const;
  // Waits until this many requests have arrived, for example from a background task, but no longer than ten seconds.
  // Returns all that have arrived.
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
