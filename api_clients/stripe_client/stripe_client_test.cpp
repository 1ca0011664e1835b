/*
 * Checks which webhook signatures construct_event accepts, and how StripeApi words its errors. The
 * webhook cases need no server, because the current time is passed in. The API cases use a StandIn
 * server and an address where no answer is expected.
 */
#include "api_clients/stripe_client/stripe_client.h"

#include <gmock/gmock.h>

#include "api_clients/stripe_client/stripe_webhook.h"
#include "tests/testing/stand_in.h"
#include "tests/testing/support.h"
#include "tests/testing/test_database.h"

namespace stripe {
namespace {

using testing::StartsWith;

TEST(StripeWebhook, AcceptsOnlyRecentSignatures) {
  // The signature below covers exactly these bytes and the time 1000, so changing either requires
  // a new signature.
  constexpr std::string_view body =
      R"({"id":"evt_1","type":"a.b","created":5,"livemode":true,"data":{"object":{"object":"a"}}})";
  // Made with: openssl dgst -sha256 -hmac whsec_1
  const std::string good = "v1=e7d43076fe869ef9e3a64b2f1840d4f5b0b79fb944d0db85a377e008edabea82";
  // The outcome is the event's id or the error message. A timestamp may be 300 seconds away in
  // either direction: for t=1000, the times 700 and 1300 pass, while 699 and 1301 fail.
  struct {
    std::string header, secret;
    int64_t now;
    std::string outcome;
  } cases[] = {
      {"t=1000," + good, "whsec_1", 1300, "evt_1"},
      {"t=1000," + good, "whsec_1", 700, "evt_1"},
      {"t=1000,v1=00,v0=xy," + good, "whsec_1", 1000, "evt_1"},
      {"t=1000," + good, "whsec_1", 1301, "BadTimestamp(1000)"},
      {"t=1000," + good, "whsec_1", 699, "BadTimestamp(1000)"},
      {"t=1001," + good, "whsec_1", 1000, "BadSignature"},
      {"t=1000," + good, "whsec_2", 1000, "BadSignature"},
      {"t=1000," + good.substr(0, 35), "whsec_1", 1000, "BadSignature"},
      {"t=1000,v1=", "whsec_1", 1000, "BadSignature"},
      {"t=1000", "whsec_1", 1000, "BadSignature"},
      {good, "whsec_1", 1000, "BadSignature"},
      {"t=soon," + good, "whsec_1", 1000, "BadHeader"},
      {"t=1000," + good, "", 1000, "BadKey"},
  };
  for (const auto& c : cases) {
    auto event = construct_event(body, c.header, c.secret, DateTime(std::chrono::seconds(c.now)));
    EXPECT_EQ(event ? event->id : event.error().message(), c.outcome) << c.header << " at " << c.now;
  }
  // The added space doesn't change the meaning of the JSON, but the signature is over the bytes.
  auto changed = fmt::format("{} ", body);
  EXPECT_FALSE(construct_event(changed, "t=1000," + good, "whsec_1", DateTime(std::chrono::seconds(1000))));
}

TEST(StripeApi, DescribesErrors) {
  StandIn service;
  SetEnvironment address("STRIPE_API_URL", service.url());
  StripeApi client("sk_1\n");  // as files contain it
  // client has already read its address, so this one applies only to out_of_reach. The slash at
  // its end must not show up doubled in the error.
  SetEnvironment nowhere("STRIPE_API_URL", "http://127.0.0.1:1/");
  StripeApi out_of_reach("sk_1");

  std::string longest;
  // An é takes two bytes in UTF-8, so this shows that the limit of 400 counts characters. One more
  // character brings the ellipsis.
  for (int i = 0; i < 400; ++i) longest += "é";
  service.answer("GET", "/v1/invoices", {.status = 429, .body = longest});
  service.answer("GET", "/v1/customers/cus%2F1", {.status = 404, .body = longest + "x"});
  // The status is a success, but the second object has no id, so the call fails in parsing.
  service.answer("GET", "/v1/payment_intents", {.body = R"({"data":[{"id":"pi_1"},{}]})"});
  EXPECT_EQ(client.list_paid_invoices({}, {}).error().message(),
            "Stripe 429 Too Many Requests on /invoices: " + longest);
  EXPECT_EQ(client.retrieve_customer("cus/1").error().message(),
            "Stripe 404 Not Found retrieving customer cus/1: " + longest + "…");
  EXPECT_THAT(client.list_payment_intents({}, {}).error().message(),
              StartsWith("parsing /payment_intents response: missing field `id`"));
  EXPECT_THAT(out_of_reach.list_paid_invoices({}, {}).error().message(),
              StartsWith("Stripe GET http://127.0.0.1:1/v1/invoices: "));
  EXPECT_EQ(service.requests()[0].headers.get("Authorization"), "Bearer sk_1");
}

}  // namespace
}  // namespace stripe
