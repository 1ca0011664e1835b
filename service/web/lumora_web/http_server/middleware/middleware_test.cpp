/*
 * Tests the middleware, mostly by wrapping a small handler in one of them and calling it directly,
 * without a network. The caller's address comes from runtime::task_values(), which outlasts a
 * request here, so the tests that set it also reset it at the end. The ErrorAlerting fixture runs
 * a pager whose send function collects the alerts instead of delivering them.
 */
#include "service/web/lumora_web/http_server/middleware/middleware.h"

#include <gmock/gmock.h>

#include "lib/http_server/body.h"
#include "lib/time/format_utc.h"
#include "service/web/lumora_web/http_server/serve.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/disconnected_client.h"

using testing::HasSubstr;

TEST(PushbackFilter, LetsOnlyHealthChecksAndBypassesThrough) {
  // A User-Agent must begin with the whole prefix: "kube" is too short, and "not GoogleHC" has it
  // in the wrong place. The bypass header counts even if it is empty, but not if its value is the
  // single byte 0xE9.
  struct {
    const char* path;
    http::Headers headers;
    int status;
  } cases[] = {
      {"/v1/app_state", {}, 429},
      {"/", {}, 200},
      {"/_status", {}, 200},
      {"/_status/more", {}, 200},
      {"/v1/app_state", {{"User-Agent", "kube-probe/1.27"}}, 200},
      {"/v1/app_state", {{"User-Agent", "GoogleHC/1.0"}}, 200},
      {"/v1/app_state", {{"User-Agent", "kube"}}, 429},
      {"/v1/app_state", {{"User-Agent", "not GoogleHC"}}, 429},
      {"/v1/app_state", {{"Skip-Loadshedder-Gates", ""}}, 200},
      {"/v1/app_state", {{"Skip-Loadshedder-Gates", "\xe9"}}, 429},
  };
  auto answer = [](const StaticFeatureFlags& flags, http::Request request) {
    return http::wrap({pushback_filter(flags)}, [](http::Request&) { return http::Response{}; })(request);
  };
  for (const auto& c : cases) {
    http::Request request;
    request.path = c.path;
    request.headers = c.headers;
    EXPECT_EQ(answer({.global_429_pushback_filter_enabled = true}, request).status, c.status) << c.path;
    // Default flags leave the switch off, so even the requests refused above get through.
    EXPECT_EQ(answer({}, request).status, 200);
  }
  EXPECT_EQ(answer({.global_429_pushback_filter_enabled = true}, {}).body,
            R"({"success":false,"error_reason":"ERR429.67: too many requests"})");
}

TEST(TraceId, AttributesTheRequestToTheAddressBehindTheProxy) {
  // Values left by an earlier request. trace_id must replace both, or this request would be
  // attributed to the wrong user.
  runtime::task_values().caller = {"10.0.0.9", "user_of_the_request_before"};
  http::Request request;
  request.peer_address = "10.0.0.1:51200";
  request.headers.add("X-Forwarded-For", "2001:db8::7");
  http::wrap({trace_id()}, [](http::Request&) { return http::Response{}; })(request);
  EXPECT_EQ(runtime::task_values().caller.address, "2001:db8::/64");
  EXPECT_EQ(runtime::task_values().caller.user, "");
  runtime::task_values() = {};
}

TEST(LimitAddresses, RejectsAnAddressWithAThousandRequestsInProgress) {
  struct Asked {
    std::string address, path = "/v1/login";
  };
  std::vector<Asked> last = {{"office"},
                             {"home"},
                             {"office", "/v1/webhooks/fal"},
                             {"office", "/v1/stripe/webhook"},
                             {"office", "/v1/stripe_zentile/webhook"},
                             {"office"}};
  std::vector<int> statuses;
  int in_progress = 0;
  auto limit = limit_addresses();
  // Sends a request from within the handler of the one before, so that all of them are in progress
  // at the same time on a single thread.
  std::function<int(const Asked&)> ask = [&](const Asked& asked) {
    runtime::task_values().caller = {asked.address};
    http::Request request;
    request.path = asked.path;
    return limit(request,
                 [&](http::Request&) {
                   // Once 1000 requests are in progress, the handler returns at once, so those in
                   // `last` end before the next one starts.
                   if (in_progress == 1000) return http::Response{};
                   if (++in_progress < 1000) return http::Response{.status = ask({"office"})};
                   // Runs inside the 1000th request of "office". Its next request would be the
                   // 1001st and gets 429, while "home" has only one and gets 200. The three
                   // delivery paths are let through despite the count, and the final login shows
                   // that this doesn't lift the limit for other paths.
                   for (const auto& one : last) statuses.push_back(ask(one));
                   return http::Response{};
                 })
        .status;
  };
  EXPECT_EQ(ask({"office"}), 200);
  EXPECT_EQ(statuses, (std::vector{429, 200, 200, 200, 200, 429}));
  EXPECT_EQ(ask({"office"}), 200) << "the requests before have ended";
  runtime::task_values() = {};
}

TEST(LimitAddresses, LeavesConnectionsToOtherAddresses) {
  for (std::string path : {"/v1/login", "/v1/webhooks/fal"}) {
    auto limit = limit_addresses(1000);
    std::vector<int> in_progress(5);  // for each address, which takes all connections that it can get and keeps them
    // Each accepted request calls take_all again from its handler and so keeps its connection
    // until the end. Only the one refused request of an address has status 429, and it moves on to
    // the next address, until all five have had their turn.
    std::function<void(size_t)> take_all = [&](size_t address) {
      if (address == in_progress.size()) return;
      runtime::task_values().caller = {std::to_string(address)};
      http::Request request;
      request.path = path;
      auto status = limit(request, [&](http::Request&) {
                      ++in_progress[address];
                      take_all(address);
                      return http::Response{};
                    }).status;
      if (status == 429) take_all(address + 1);
    };
    take_all(0);
    // Without a share per address, the first would get all 1000 connections and the others none.
    // 200 is an even fifth, and 80 the least that the last may be left with. No address comes near
    // 1000 requests, so it is the connections that are limited here, for webhooks too.
    EXPECT_THAT(in_progress, testing::Each(testing::AllOf(testing::Ge(80), testing::Le(200)))) << path;
  }
  runtime::task_values() = {};
}

TEST(LimitAddresses, LetsWebSitesReadItsResponse) {
  // A body that counts as over the limit from the start. limit_addresses checks this after the
  // handler has run, and then replaces its response by a 429.
  struct OversizedBody : http::Request::Source {
    OversizedBody() { is_over_limit = true; }
    Result<size_t, http::BodyError> read(char*, size_t) override { return 0; }
    uint64_t length() const override { return 0; }
  };
  TestServer server;
  http::Request request;
  request.path = "/v1/login";
  request.headers.add("Origin", "http://localhost:3000");
  request.source = std::make_shared<OversizedBody>();
  // Asks the whole application, because the header comes from another layer, which must also cover
  // this refusal. Without it, a browser would hide the 429 from the page's scripts.
  auto response = http_application(*server.state)(request);
  EXPECT_EQ(response.status, 429);
  EXPECT_EQ(response.headers.get("Access-Control-Allow-Origin"), "http://localhost:3000");
  runtime::task_values() = {};
}

TEST(RequestMetrics, CountUnknownMethodsAsOne) {
  std::vector<std::string> counted;
  MetricsCollector metrics([&](const std::vector<RequestSample>& samples) -> Result<void> {
    for (const auto& sample : samples) counted.push_back(sample.method);
    return {};
  });
  // Methods are compared by case, so "get" is as unknown as the invented one.
  for (auto method : {"GET", "QXZABC", "get", "PATCH"}) {
    http::Request request;
    request.method = method;
    http::wrap({request_metrics(metrics)}, [](http::Request&) { return http::Response{}; })(request);
  }
  metrics.drain();
  // Runs on this thread and has to return before the samples can be checked, which is why drain()
  // comes first.
  metrics.run_worker();
  EXPECT_THAT(counted, testing::ElementsAre("GET", "unknown", "unknown", "PATCH"));
}

class ErrorAlerting : public testing::Test {
 protected:
  // Returns the alerts that these responses cause, in order.
  std::vector<NotificationDetails> alerts_for(std::vector<http::Response> answers) {
    std::vector<NotificationDetails> alerts;
    server.state->pager = Pager({}, [&](const PagerSettings&, const NotificationDetails& alert) -> Result<void> {
      alerts.push_back(alert);
      // The worker runs on this thread too. This title is queued after all the others, so by the
      // time it stops the worker, they have been collected. It is removed again below.
      if (alert.title == "last") server.state->pager.shutdown_worker();
      return {};
    });
    // Created anew in each call, so every call starts with an unused alert limit and the current
    // paging settings.
    auto handler = http::wrap({error_alerting(*server.state)}, [&](http::Request&) {
      auto answer = std::move(answers.front());
      answers.erase(answers.begin());
      return answer;
    });
    while (!answers.empty()) {
      // Counts down: of five answers, the first gets /v1/things/5 and the fourth /v1/things/2. The
      // paths differ while the route stays the same, as with real requests for different things.
      request.path = fmt::format("/v1/things/{}", answers.size());
      handler(request);
    }
    server.state->pager.enqueue_page({.title = "last"});
    server.state->pager.run_worker();
    alerts.pop_back();
    return alerts;
  }

  void SetUp() override {
    request.method = "GET";
    // No router runs in these tests, so the route is set by hand.
    request.route = "/v1/things/{thing}";
  }

  TestServer server;
  http::Request request;
};

TEST_F(ErrorAlerting, PagesForServerErrorsOnly) {
  request.headers = server.session_cookie(UserSessionToken("session_1"));
  request.headers.add("Origin", "https://example.com");
  DatabaseError cause{.kind = DatabaseError::Kind::Connection, .message = "Lost connection"};
  // Only the third and the fourth have status 500. The third carries a typed error and the fourth
  // none, which leads to the two kinds of title; 503 is a server error as well, but causes no
  // alert.
  std::vector<http::Response> answers{
      CommonWebError::bad_input("title is too long").error_response(),
      CommonWebError(CommonWebError::NotAuthorized).error_response(),
      CommonWebError(cause).error_response(),
      {.status = 500},
      {.status = 503},
  };
  EXPECT_TRUE(alerts_for(answers).empty()) << "paging is off";

  server.state->paging = {.is_paging_enabled = true, .is_paging_for_500s_enabled = true};
  auto alerts = alerts_for(answers);
  ASSERT_EQ(alerts.size(), 2u);
  EXPECT_EQ(alerts[0].title, "DatabaseError on GET /v1/things/{thing}");
  EXPECT_EQ(alerts[0].extra_message, std::nullopt);
  EXPECT_EQ(alerts[1].title, "[Legacy] HTTP 500: GET /v1/things/{thing}");
  EXPECT_THAT(*alerts[1].description,
              HasSubstr("Endpoint: GET /v1/things/2\nTime: " + format_utc(alerts[1].created_at)));
  for (const auto& alert : alerts) {
    EXPECT_EQ(alert.http_status_code, 500);
    EXPECT_EQ(alert.session_token, "session_1");
    EXPECT_EQ(alert.http_origin, "https://example.com");
  }
  auto listing = CommonWebError::from_error_with_message("while listing", cause).error_response();
  EXPECT_EQ(alerts_for({listing}).at(0).extra_message, "while listing");
}

TEST_F(ErrorAlerting, SendsNoAlertIfTheClientDisconnected) {
  server.state->paging = {.is_paging_enabled = true, .is_paging_for_500s_enabled = true};
  DisconnectedClient client;
  EXPECT_EQ(alerts_for({{.status = 500}}).size(), 1) << "no work was skipped yet";
  // This check finds the client gone, which counts as skipped work. That is why the same response
  // causes an alert before it and none after it.
  EXPECT_FALSE(runtime::check_client_connected());
  EXPECT_EQ(alerts_for({{.status = 500}}).size(), 0);
}

TEST_F(ErrorAlerting, LimitsAlertsForRequestsThatFailOnPurpose) {
  server.state->paging = {.is_paging_enabled = true, .is_paging_for_500s_enabled = true};
  std::vector<http::Response> answers(300, server.ask("GET", "/v1/user/ann/profile", {{"session", "forged"}}));
  // The different failure comes after ten equal ones. It still gets its alert, as the limit goes
  // by kind and place, while the 300 equal ones cause a single alert.
  answers.insert(answers.begin() + 10, CommonWebError(Error("no room")).error_response());
  std::vector<std::string> titles;
  for (auto& alert : alerts_for(answers)) titles.push_back(alert.title);
  EXPECT_EQ(titles, (std::vector<std::string>{"SessionPayload on GET /v1/things/{thing}",
                                              "UncaughtServerError on GET /v1/things/{thing}"}));
}

TEST_F(ErrorAlerting, NamesAnAlertAfterTheTypeOfItsCause) {
  request.route = "/x";
  server.state->paging = {.is_paging_enabled = true, .is_paging_for_500s_enabled = true};
  // A session cookie that can't be decoded, which makes these endpoints fail with a 500.
  const http::Headers forger{{"Cookie", "session=forged"}};
  const DatabaseError lost{.kind = DatabaseError::Kind::Connection, .message = "Lost connection"};
  const std::pair<http::Response, std::string_view> cases[] = {
      {server.ask("GET", "/v1/user/ann/profile", forger), "SessionPayload on GET /x"},
      {server.ask("POST", "/user/ann/edit_profile", forger, "{}"), "SessionPayload on GET /x"},
      {CommonWebError::from_error_with_message("while listing", lost).error_response(), "DatabaseError on GET /x"},
      {CommonWebError(Error("no room")).error_response(), "UncaughtServerError on GET /x"},
      // These endpoints have their own error types.
      {server.ask("POST", "/v1/comments/delete/x", forger, "{}"), "[Legacy] HTTP 500: GET /x"},
      {server.ask("GET", "/v1/user_bookmarks/batch?tokens=m_1", forger), "[Legacy] HTTP 500: GET /x"},
  };
  // One call for each case, so that a title that occurs twice isn't held back by the alert limit.
  for (const auto& [answer, title] : cases) EXPECT_EQ(alerts_for({answer}).at(0).title, title) << answer.body;
}
