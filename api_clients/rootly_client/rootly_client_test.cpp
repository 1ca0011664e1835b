/*
 * Checks the JSON that rootly_backend posts and the pagers that build_pager makes from the
 * environment. A StandIn server takes the place of Rootly and records the requests. The first
 * tests call the backend function directly, while those of the BuildPager fixture send alerts
 * through a pager with a running worker. SetEnvironment objects hold the variables, so their scope
 * decides which settings a pager sees.
 */
#include "api_clients/rootly_client/rootly_client.h"

#include <gtest/gtest.h>

#include <boost/json.hpp>
#include <thread>

#include "tests/testing/stand_in.h"
#include "tests/testing/support.h"

static const PagerSettings settings{
    .application_name = "some-job", .environment = "production", .hostname = "host-1", .service_id = "service"};

// Returns a copy, because the parsed document lives only until the return. at() throws if a level
// is missing, which fails the test.
static boost::json::object attributes_of(const ReceivedRequest& request) {
  return boost::json::parse(request.body).at("data").at("attributes").as_object();
}

TEST(RootlyClient, CreatesOneAlert) {
  StandIn rootly;
  rootly.answer("POST", "/v1/alerts", {.status = 201, .body = "{}"});
  auto send = rootly_backend({.api_key = "key",
                              .base_url = rootly.url(),
                              .urgency_id_high = "urgent",
                              .urgency_id_medium = "usual",
                              .notification_target = {{"User", "7"}}});
  ASSERT_TRUE(send(settings, {.title = "Upload failed",
                              .error = Error("no answer", Error("timed out")),
                              .http_method = "GET",
                              .http_path = "/_status",
                              .http_status_code = 500,
                              .trace_id = "trace_1",
                              .user_token = "user_1"}));
  auto request = rootly.requests().at(0);
  EXPECT_EQ(request.headers.get("Authorization"), "Bearer key");
  auto attributes = attributes_of(request);
  EXPECT_EQ(attributes["summary"], "Upload failed");
  // The alert has no urgency, so it must get the id for Medium.
  EXPECT_EQ(attributes["alert_urgency_id"], "usual");
  EXPECT_EQ(attributes["notification_target_type"], "User");
  EXPECT_EQ(attributes["notification_target_id"], "7");
  // Arrays are equal only if their order is, so this also fixes the order in which labels_of adds
  // the labels.
  EXPECT_EQ(attributes["labels"], boost::json::parse(R"([
    {"key": "application_name", "value": "some-job"}, {"key": "service_id", "value": "service"},
    {"key": "environment", "value": "production"}, {"key": "hostname", "value": "host-1"},
    {"key": "http_method", "value": "GET"}, {"key": "http_path", "value": "/_status"},
    {"key": "http_status_code", "value": "500"}])"));
  std::string description(attributes["description"].as_string());
  // "timed out" is the cause inside the error, so this checks that the description includes more
  // than the outermost message.
  for (auto part : {"no answer", "timed out", "Trace id: trace_1", "User: user_1"})
    EXPECT_TRUE(description.contains(part)) << part;
}

TEST(RootlyClient, MergesEqualAlertsWithinAnHour) {
  StandIn rootly;
  rootly.answer("POST", "/v1/alerts", {.status = 201});
  auto send = rootly_backend({.api_key = "key", .base_url = rootly.url()});
  // A whole number of hours after the epoch. Adding 59 minutes therefore stays within the hour,
  // and adding 60 reaches the next one.
  DateTime hour{std::chrono::hours(480000)};
  using namespace std::chrono_literals;
  std::vector<NotificationDetails> alerts = {
      {.title = "a", .description = "one", .created_at = hour},
      {.title = "a", .description = "another", .created_at = hour + 59min},
      {.title = "a", .created_at = hour + 60min},
      {.title = "b", .created_at = hour},
      {.title = "a", .created_at = hour, .http_method = "GET", .http_path = "/"},
      {.title = "a", .created_at = hour, .http_status_code = 500},
  };
  std::vector<std::string> keys;
  for (auto& alert : alerts) {
    ASSERT_TRUE(send(settings, alert));
    // The alerts are sent one after another, so the last request belongs to the current alert.
    keys.emplace_back(attributes_of(rootly.requests().back())["deduplication_key"].as_string());
  }
  // These two differ only in description and minute, and neither is part of the key.
  EXPECT_EQ(keys[0], keys[1]);
  // Of the six alerts, the first two share a key, which leaves five different ones.
  EXPECT_EQ(std::set(keys.begin(), keys.end()).size(), 5u);
}

TEST(RootlyClient, RejectedAlertsAreErrorsThatHideTheKey) {
  StandIn rootly;
  rootly.answer("POST", "/v1/alerts", {.status = 401, .body = "no such key"});
  auto sent = rootly_backend({.api_key = "secret", .base_url = rootly.url()})(settings, {.title = "a"});
  ASSERT_FALSE(sent);
  // Compares the whole message, so the key "secret" can't be anywhere in it.
  EXPECT_EQ(sent.error().message(), "Rootly returned HTTP 401: no such key");
}

// The order of the members matters: rootly has to exist before address takes its URL, and it is
// destroyed after address.
class BuildPager : public testing::Test {
 protected:
  StandIn rootly;
  SetEnvironment address{"ROOTLY_API_URL", rootly.url()};

  void SetUp() override { rootly.answer("POST", "/v1/alerts", {.status = 201}); }
  // Raises one alert and returns the requests that Rootly got.
  std::vector<ReceivedRequest> page(size_t expected, std::optional<NotificationUrgency> urgency = {}) {
    // The pager is configured here, so a test has to set its variables before it calls page().
    auto pager = build_pager("some-job", ServerEnvironment::Development, "host-1");
    std::thread worker([&] { pager.run_worker(); });
    pager.enqueue_page({.title = "a", .urgency = urgency});
    // The worker sends on a thread of its own, so an expected request may not have arrived yet
    // when enqueue_page returns.
    auto requests = expected ? rootly.wait_for_requests(expected) : rootly.requests();
    // Has to come before join(), which waits until run_worker returns.
    pager.shutdown_worker();
    worker.join();
    return requests;
  }
};

TEST_F(BuildPager, PagesOnlyIfEnabledAndWithAKey) {
  SetEnvironment paging("ENABLE_PAGING", "true"), key("ROOTLY_API_KEY", "key");
  {
    // Hides the outer "true" until the end of the block. Only the exact spelling turns paging on,
    // so "True" leaves it off.
    SetEnvironment misspelled("ENABLE_PAGING", "True");
    EXPECT_TRUE(page(0).empty());
  }
  {
    // nullopt takes the variable away for this block. Afterwards the outer key applies again.
    SetEnvironment no_key("ROOTLY_API_KEY", std::nullopt);
    EXPECT_TRUE(page(0).empty());
  }
  // An id alone makes no target, so the alert is still sent, but without the id.
  SetEnvironment target("ROOTLY_NOTIFICATION_TARGET_ID", "7");  // without its type
  auto requests = page(1);
  ASSERT_EQ(requests.size(), 1u);
  EXPECT_FALSE(attributes_of(requests[0]).contains("notification_target_id"));
}

TEST_F(BuildPager, SendsAlertsToTheConfiguredTargetWithTheirUrgency) {
  SetEnvironment all[] = {{"ENABLE_PAGING", "true"},
                          {"ROOTLY_API_KEY", "key"},
                          {"ROOTLY_URGENCY_ID_HIGH", "high"},
                          {"ROOTLY_URGENCY_ID_MEDIUM", "medium"},
                          {"ROOTLY_URGENCY_ID_LOW", "low"},
                          {"ROOTLY_NOTIFICATION_TARGET_TYPE", "User"},
                          {"ROOTLY_NOTIFICATION_TARGET_ID", "7"}};
  size_t sent = 0;
  for (auto urgency : all_variants<NotificationUrgency>()) {
    // rootly keeps its requests for the whole test, so the expected number grows by one with each
    // urgency, and the last request is the new one.
    auto alert = attributes_of(page(++sent, urgency).back());
    // The ids set above are spelled like the names from to_str, so a mix-up between two urgencies
    // would show.
    EXPECT_EQ(alert["alert_urgency_id"].as_string(), to_str(urgency));
    EXPECT_EQ(alert["notification_target_id"], "7");
  }
}
