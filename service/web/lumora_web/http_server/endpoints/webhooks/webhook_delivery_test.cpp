#include "service/web/lumora_web/http_server/endpoints/webhooks/webhook_delivery.h"

#include <gtest/gtest.h>

#include "lib/runtime/anonymous_callers.h"
#include "lib/runtime/fair_semaphore.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/disconnected_client.h"

static constexpr WebhookSender sender{"Sender", "id", "", DebugLogType::FalWebhook};
static Result<std::string> parse(std::string_view body) { return std::string(body); }

// Customers who get many results at once must delay neither those of others nor their own uploads.
TEST(WebhookDelivery, SharesExpensiveWorkAmongTheCreatorsOfTheJobs) {
  TestServer server;
  runtime::limit_anonymous_callers([] { return false; });
  runtime::FairSemaphore decoders({.shared = 2});
  std::vector<std::optional<runtime::FairSemaphore::Permit>> permits;
  const std::string address = "10.0.0.1";
  for (const std::optional<UserToken>& creator : {std::optional(UserToken("user_ann")), {}}) {
    runtime::task_values().caller = {"10.0.0.9"};
    http::Request request;
    Call call{request, *server.state};
    DisconnectedClient provider;  // it no longer waits for the response
    auto delivery = WebhookDelivery::read(call, sender).value();
    EXPECT_TRUE(delivery.parse(parse));
    mysql_queries::ProviderJobDetails job{
        .job_token = InferenceJobToken::generate(), .maybe_creator_user_token = creator, .creator_ip_address = address};
    server.db.insert("generic_inference_jobs", {{"token", job.job_token}});
    must(delivery.handle_once(job, [&](JobReservation&) -> Result<void, CommonWebError> {
      permits.push_back(decoders.try_acquire());
      EXPECT_TRUE(permits.back());
      EXPECT_FALSE(decoders.try_acquire());
      EXPECT_TRUE(runtime::may_call_third_parties()) << "the result couldn't be downloaded";
      EXPECT_TRUE(runtime::check_client_connected()) << "the result wouldn't be stored";
      return {};
    }));
  }
  runtime::task_values().caller = {address, "user_ann"};
  EXPECT_TRUE(decoders.try_acquire());
  runtime::task_values() = {};
  runtime::limit_anonymous_callers({});
}
