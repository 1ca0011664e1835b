/*
 * Runs send_email against a StandIn server to check when it repeats a request and when it gives up
 * at once.
 */
#include "api_clients/resend_client/resend_client.h"

#include <gmock/gmock.h>

#include <thread>

#include "lib/runtime/runtime.h"
#include "tests/testing/stand_in.h"

TEST(Resend, SendsEachOfTwentySimultaneousEmailsOnce) {
  StandIn resend;
  std::mutex mutex;
  runtime::Deadline second_ends = {};
  int accepted = 0, accepted_this_second = 0;
  resend.answer("POST", "/emails", [&](auto&) -> http::Response {
    std::lock_guard lock(mutex);
    if (runtime::Clock::now() >= second_ends) {
      // A window opens with the first request after the previous one ended. At two emails per
      // window, 20 emails need ten windows, which the 12 retries of each sender cover.
      second_ends = runtime::after(std::chrono::seconds(1));
      accepted_this_second = 0;
    }
    if (accepted_this_second == 2) return {.status = 429, .body = R"({"name":"rate_limit_exceeded"})"};
    ++accepted_this_second;
    ++accepted;
    return {.body = R"({"id":"1"})"};
  });
  std::vector<std::jthread> senders;
  for (int i = 0; i < 20; ++i)
    senders.emplace_back([&] { EXPECT_TRUE(send_email({.base_url = resend.url()}, {.to = "ann@example.com"})); });
  // Destroying a jthread joins it, so accepted is final and can be read without the mutex.
  senders.clear();
  EXPECT_EQ(accepted, 20);
}

TEST(Resend, DoesNotTryAgainIfAQuotaIsUsedUp) {
  for (std::string name : {"daily_quota_exceeded", "monthly_quota_exceeded"}) {
    StandIn resend;
    resend.answer("POST", "/emails", {.status = 429, .body = fmt::format(R"({{"name":"{}"}})", name)});
    auto sent = send_email({.base_url = resend.url()}, {.to = "ann@example.com"});
    EXPECT_EQ(sent.error().message(), "Resend returned HTTP 429: " + name);
    // A single request proves that there was no retry, although the status is 429.
    EXPECT_THAT(resend.requests(), testing::SizeIs(1));
  }
}
