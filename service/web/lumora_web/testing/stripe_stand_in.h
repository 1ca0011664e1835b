#pragma once
// A stand-in for Stripe, for both accounts. Create it before the TestServer, which reads its address at startup.
#include "lib/hashing/hashing.h"
#include "lib/text/hex.h"
#include "lib/time/time.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/rows_as_text.h"
#include "tests/testing/stand_in.h"

using Parameters = std::map<std::string, std::string>;

// By default, the period is from 2026-02-01 to 2100-03-01. The ids of the subscription and of its customer end with
// `number`.
struct TestSubscription {
  std::string status = "active";
  std::string product = "prod_test_pro";
  std::string metadata = R"({"user_token":"user_ann"})";
  std::string more = "";  // further JSON members, each followed by a comma
  int items = 1;
  bool is_older_version = false;
  int number = 1;
  int64_t period_start = 1769904000;
  std::string interval = "month";
  int64_t period_end = 4107542400;

  std::string json() const {
    auto period = fmt::format(R"("current_period_start":{},"current_period_end":{},)", period_start, period_end);
    auto item =
        fmt::format(R"({{{}"id":"si_1","price":{{"id":"price_1","product":"{}","recurring":{{"interval":"{}"}}}}}})",
                    is_older_version ? "" : period, product, interval);
    return fmt::format(R"({{{}{}"object":"subscription","id":"sub_{}","customer":{{"id":"cus_{}"}},"status":"{}",)"
                       R"("start_date":1767225600,"billing_cycle_anchor":1767225601,"livemode":true,"metadata":{},)"
                       R"("items":{{"data":[{}]}}}})",
                       more, is_older_version ? period : "", number, number, status, metadata,
                       fmt::join(std::vector(items, item), ","));
  }
};

struct Delivery {
  http::Headers headers;
  std::string body;
};

class StripeStandIn : public StandIn {
 public:
  StripeStandIn() {
    answer("POST", "/v1/checkout/sessions", {.body = R"({"id":"cs_1","url":"https://stripe.example/pay"})"});
    answer("POST", "/v1/billing_portal/sessions", {.body = R"({"url":"https://stripe.example/portal"})"});
  }

  Parameters last_parameters() const {
    auto pairs = http::parse_query(requests().back().body);
    return {pairs.begin(), pairs.end()};
  }

  // Returns an event as Stripe sends it. The secret is the one in the settings for development.
  static Delivery delivery(PaymentsNamespace account, std::string_view id, std::string_view type,
                           std::string_view object, int64_t created = 1769904000) {
    auto body = fmt::format(R"({{"id":"{}","type":"{}","created":{},"livemode":true,"data":{{"object":{}}}}})", id,
                            type, created, object);
    auto now = utc_now().time_since_epoch().count();
    auto signature = hmac_sha256(fmt::format("development-only-{}-webhook", account), fmt::format("{}.{}", now, body));
    return {{{"X-Forwarded-For", "54.187.216.72, 10.0.0.1"},
             {"Stripe-Signature", fmt::format("t={},v1={}", now, to_hex(signature))}},
            body};
  }

 private:
  SetEnvironment address_{"STRIPE_API_URL", url()};
};

// Returns the rows of a table in the order in which they were inserted.
inline std::vector<std::string> rows_of(const TestDatabase& db, std::string_view table, std::string_view columns) {
  return rows_as_text(db, columns, fmt::format("{} ORDER BY id", table));
}
