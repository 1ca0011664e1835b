/*
 * Sends requests to endpoints that store something and checks when they get a 429: after 3
 * requests without a login, and after 30 for each user and route.
 */
#include <gmock/gmock.h>

#include "service/web/lumora_web/testing/test_server.h"

using testing::Each, testing::ElementsAre;

TEST(LimitStoring, IsStricterForAnonymousCallersThanForUsers) {
  // An hour, so that the window is unlikely to end amid the requests and start the count anew.
  SetEnvironment long_window("LIMITER_LOGGED_OUT_WINDOW_SECONDS", "3600");
  TestServer server;
  // `number` keeps counting across calls, so each request has a fresh idempotency token and can't
  // be rejected as a repeat.
  auto store = [&, number = 0](std::string_view path, size_t times, http::Headers headers = {}) mutable {
    // All callers share one address, so only the login tells users apart.
    headers.add("X-Forwarded-For", "10.0.0.1");
    std::vector<int> statuses(times);
    for (int& status : statuses) {
      // One body serves all endpoints, with the fields of each.
      auto body =
          fmt::format(R"({{"uuid_idempotency_token":"{}","maybe_referral_url":"https://a.example","reason":"none",)"
                      R"("entity_type":"media_file","entity_token":"m_1","comment_markdown":"Nice!"}})",
                      ++number);
      status = server.ask("POST", std::string(path), headers, body).status;
    }
    return statuses;
  };
  for (auto path : {"/v1/prompts/create", "/v1/web_referrals/record"}) {
    EXPECT_THAT(store(path, 4), ElementsAre(200, 200, 200, 429)) << path;
    // An invalid session must not help a caller past the limit that was just used up.
    EXPECT_THAT(store(path, 1, {{"Cookie", "session=forged"}}), Each(testing::Ne(200))) << path;
    EXPECT_THAT(store(path, 4, {{"Boundfree", ""}}), Each(200)) << path;
  }
  for (auto path :
       {"/v1/prompts/create", "/v1/web_referrals/record", "/v1/comments/new", "/v1/subscriptions/unsubscribe_reason",
        "/v1/analytics/active_user", "/v1/analytics/active_user_v2"}) {
    // The second user must get the full 30 requests, although the first one has just reached the
    // limit from the same address.
    for (int colleague = 0; colleague < 2; ++colleague) {
      auto ann = server.signed_in(make_user(server.db));
      EXPECT_THAT(store(path, 30, ann), Each(200)) << path;
      EXPECT_THAT(store(path, 1, ann), Each(429)) << path;
    }
  }
  EXPECT_TRUE(server.state->rate_limiters.logged_out.rate_limit_client("10.0.0.1"))
      << "other requests are counted separately";
}
