// However many requests anonymous callers send, third parties receive only a few of them.
#include <gmock/gmock.h>

#include "lib/http_client/http_client.h"
#include "lib/random/random.h"
#include "service/web/lumora_web/testing/stripe_stand_in.h"
#include "tests/end_to_end/running_server.h"
#include "tests/testing/token_signer.h"

namespace {

using testing::Each, testing::ElementsAre, testing::SizeIs;

class AnonymousCallers : public testing::Test {
 protected:
  AnonymousCallers() {
    mail.answer("POST", "/emails", {.body = R"({"id":"1"})"});
    server.state->email.base_url = mail.url();
  }

  int post(std::string_view path, std::string body, std::string address, http::Headers headers = {}) {
    // The server takes the caller's address from this header, which lets one test act for several
    // addresses.
    headers.add("X-Forwarded-For", std::move(address));
    headers.add("Content-Type", "application/json");
    return must(http::fetch({.method = "POST",
                             .url = fmt::format("{}/v1/{}", server.url(), path),
                             .headers = std::move(headers),
                             .body = std::move(body)}))
        .status;
  }
  std::vector<int> post_five_times(std::string_view path, std::string_view body, std::string_view address,
                                   const http::Headers& headers = {}) {
    std::vector<int> statuses;
    for (int i = 0; i < 5; ++i) statuses.push_back(post(path, std::string(body), std::string(address), headers));
    return statuses;
  }
  int64_t count(std::string_view table) {
    return must(Transactor(server.db).fetch_one<int64_t>(fmt::format("SELECT COUNT(*) FROM {}", table)));
  }

  StripeStandIn stripe;
  StandIn mail;
  SetEnvironment long_window{"LIMITER_LOGGED_OUT_WINDOW_SECONDS", "3600"},
      no_limit_of_accounts{"LIMITER_PASSWORD_RESET_ENABLED", "false"};
  RunningServer server;
  UserToken ann = make_user(server.db, {.username = "ann"});
};

TEST_F(AnonymousCallers, CauseOnlyAFewRequestsToThirdParties) {
  // Requests and rows are totals, not increases. The second case therefore expects the same 3
  // mails and jobs as the first: an unknown name gets the same answers but causes no mail. The 4
  // users are ann and one for each accepted checkout.
  const struct {
    std::string_view path, body;
    const StandIn& asked;
    size_t requests;
    std::string_view table;  // in which each request leaves rows
    int64_t rows;
  } cases[] = {
      {"password_reset/request", R"({"username_or_email":"ann"})", mail, 3, "mail_dispatch_jobs", 3},
      {"password_reset/request", R"({"username_or_email":"nobody"})", mail, 3, "mail_dispatch_jobs", 3},
      {"stripe_zentile/user_signup_subscription_checkout", R"({"plan":"zentile_pro","cadence":"monthly"})", stripe, 3,
       "users", 4},
  };
  std::string address = "10.0.0.";
  for (const auto& c : cases) {
    EXPECT_THAT(post_five_times(c.path, c.body, address += '1'), ElementsAre(200, 200, 200, 429, 429)) << c.body;
    EXPECT_THAT(c.asked.requests(), SizeIs(c.requests)) << c.body;
    EXPECT_EQ(count(c.table), c.rows) << c.body;
  }
  // Uses the address whose limit the last case has just used up, to show that it doesn't hold back
  // a signed-in user.
  EXPECT_THAT(post_five_times("stripe_zentile/checkout/credits_pack", R"({"credits_pack":"zentile_1000"})", address,
                              server.signed_in(ann)),
              Each(200));
}

TEST_F(AnonymousCallers, MayRetryARejectedRequest) {
  StandIn fal;
  fal.answer("POST", "/queue", [](auto&) {
    return http::Response{.body = fmt::format(R"({{"request_id":"{}"}})", generate_random_uuid())};
  });
  // The trailing "?model=" turns whatever the server appends into a query, so that the path stays
  // /queue.
  server.state->fal.base_url = fal.url() + "/queue?model=";
  auto order = [&](const std::string& token, std::string address) {
    return post("generate/object/multi_function/hunyuan3d_v3",
                fmt::format(R"({{"uuid_idempotency_token":"{}","prompt":"a fox"}})", token), std::move(address));
  };
  for (int i = 0; i < 3; ++i) EXPECT_EQ(order(generate_random_uuid(), "10.0.0.1"), 200);
  auto token = generate_random_uuid();
  EXPECT_EQ(order(token, "10.0.0.1"), 429);
  // Another address has its own rate limit, so this is like a retry after the limit has expired.
  EXPECT_EQ(order(token, "10.0.0.2"), 200) << "a rejected request must not spend its idempotency token";
  // Now the token is spent, because the request before it was accepted.
  EXPECT_EQ(order(token, "10.0.0.2"), 400);
  // Three orders from the first address and one from the second; the rejected ones never got here.
  EXPECT_THAT(fal.requests(), SizeIs(4));
}

TEST_F(AnonymousCallers, OfOneSchoolCanAllSignInWithGoogleAtOnce) {
  const TokenSigner google("key_1"), impostor("key_2");
  StandIn certs;
  certs.answer("GET", "/certs", [&](auto&) {
    // Keeps the first download of the keys running while the other pupils arrive, so that they
    // must share it.
    runtime::sleep_for(std::chrono::milliseconds(200));
    return http::Response{.body = google.key_set()};
  });
  server.state->google_sign_in = {.certs = GoogleSignInCert(certs.url() + "/certs"), .rules = {.audience = "us"}};
  auto sign_in = [&](const TokenSigner& signer, int pupil) {
    auto token = signer.sign(
        fmt::format(R"({{"iss":"accounts.google.com","aud":"us","exp":{},"sub":"{}","email":"{}@example.com"}})",
                    (utc_now() + std::chrono::hours(1)).time_since_epoch().count(), pupil, pupil));
    return post("accounts/google_sso", fmt::format(R"({{"google_credential":"{}"}})", token), "10.0.0.9");
  };
  {
    std::vector<std::jthread> pupils;
    for (int i = 0; i < 20; ++i) pupils.emplace_back([&, i] { EXPECT_EQ(sign_in(google, i), 200); });
  }
  EXPECT_THAT(certs.requests(), SizeIs(1));
  // The impostor's key isn't in the published set. The first such token may cause one more
  // download, in case the keys have changed, but the next four must not.
  for (int i = 0; i < 5; ++i) EXPECT_EQ(sign_in(impostor, i), 400);
  EXPECT_THAT(certs.requests(), SizeIs(2));
}

}  // namespace
