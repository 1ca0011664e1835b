#include "tests/server/server_process.h"

#include <gmock/gmock.h>

#include <fstream>
#include <thread>

#include "lib/files/scoped_temp_dir.h"
#include "lib/files/temporary_file.h"
#include "lib/http_client/http_client.h"
#include "lib/time/time.h"
#include "tests/testing/eventually.h"
#include "tests/testing/lock_waits.h"
#include "tests/testing/rows.h"
#include "tests/testing/stand_in.h"
#include "tests/testing/test_database.h"
#include "tests/testing/test_service.h"

using namespace std::chrono_literals;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

static std::string header(const http::ClientResponse& response, std::string_view name) {
  return std::string(response.headers.get(name).value_or("none"));
}

// A server with lists of banned addresses and disabled endpoints, and stand-ins for the services that receive alerts
// and metrics.
class ServerTest : public testing::Test {
 protected:
  ServerTest() {
    alerts.answer("POST", "/v1/alerts", {.status = 201});
    metrics.answer("POST", "/api/v1/distribution_points", {.status = 202});
    metrics.answer("POST", "/api/v2/series", {.status = 202});
  }

  http::ClientResponse ask(std::string path, http::Headers headers = {}, std::string method = "GET") {
    return must(http::fetch({.method = std::move(method), .url = server.url() + path, .headers = std::move(headers)}));
  }

  TestDatabase db;
  StandIn alerts, metrics;
  TemporaryFile ranges = must(TemporaryFile::create("10.1.0.0/16\n")),
                addresses = must(TemporaryFile::create("10.2.0.2")),
                endpoints = must(TemporaryFile::create("GET /server_info"));
  ServerProcess server{{{"MYSQL_URL", db.url()},
                        {"BANNED_CIDRS_FILE", ranges.path()},
                        {"BANNED_IP_ADDRESSES_FILE", addresses.path()},
                        {"DISABLED_ENDPOINTS_FILE", endpoints.path()},
                        {"ENABLE_PAGING", "true"},
                        {"ENABLE_PAGING_FOR_500S", "true"},
                        {"ROOTLY_API_KEY", "key"},
                        {"ROOTLY_API_URL", alerts.url()},
                        {"ENABLE_METRICS", "true"},
                        {"DATADOG_API_KEY", "key"},
                        {"DATADOG_API_URL", metrics.url()}}};
};

TEST_F(ServerTest, AppliesEveryMiddleware) {
  // A request has the same trace id in the response, in the access log and in other log lines.
  auto page = ask("/", {{"User-Agent", "tester"}, {"X-Forwarded-For", "10.3.0.3"}});
  auto trace_id = header(page, "x-trace-id");
  EXPECT_THAT(trace_id, testing::MatchesRegex("trace_[0-9a-hjkmnp-tv-z]{26}"));
  EXPECT_NE(trace_id, header(ask("/"), "x-trace-id"));
  EXPECT_THAT(page.body, HasSubstr(header(page, "X-Backend-Hostname")));
  EXPECT_NE(header(page, "X-Build-Sha"), "none");
  EXPECT_EQ(header(page, "Cross-Origin-Opener-Policy"), "same-origin");
  EXPECT_EQ(header(page, "Cache-Control"), "no-store");
  EXPECT_TRUE(server.wait_for_log("IP=[10.3.0.3] - " + trace_id + R"( "GET / HTTP/1.1" 200 )"));
  EXPECT_THAT(server.log(), HasSubstr(R"("-" "tester" 0.)"));

  // Bans are checked before disabled endpoints. Neither response gets the header with the trace id, but web sites can
  // read both.
  struct {
    std::string ip;
    int status;
  } callers[] = {{"10.1.2.3", 403}, {"10.2.0.2", 403}, {"10.3.0.3", 503}};
  for (const auto& [ip, status] : callers) {
    auto refused = ask("/server_info", {{"X-Forwarded-For", ip}, {"Origin", "http://localhost:3000"}});
    EXPECT_EQ(refused.status, status) << ip;
    EXPECT_EQ(header(refused, "x-trace-id"), "none");
    EXPECT_EQ(header(refused, "Access-Control-Allow-Origin"), "http://localhost:3000");
    EXPECT_EQ(header(refused, "Cache-Control"), "no-store");
    EXPECT_TRUE(server.wait_for_log(fmt::format(R"("GET /server_info HTTP/1.1" {} )", status)));
  }

  // A browser on a web site that may call the API, and on one that may not.
  http::Headers preflight{{"Origin", "http://localhost:3000"}, {"Access-Control-Request-Method", "GET"}};
  EXPECT_EQ(header(ask("/v1/stats/queues", preflight, "OPTIONS"), "Access-Control-Allow-Origin"),
            "http://localhost:3000");
  EXPECT_TRUE(server.wait_for_log(R"("OPTIONS /v1/stats/queues HTTP/1.1" 200 )"));
  preflight.set("Origin", "https://example.com");
  EXPECT_EQ(header(ask("/v1/stats/queues", preflight, "OPTIONS"), "Access-Control-Allow-Origin"), "none");

  // Long responses are compressed if the client accepts that.
  for (int i = 0; i < 20; ++i) {
    auto token = fmt::format("TM:{:020}", i);
    db.insert("tts_models", {{"token", token}, {"ietf_primary_language_subtag", "en"}});
    for (auto window : {"all_time", "last_3_days"})
      db.insert("trending_model_analytics", {{"model_token", token}, {"model_type", "tts"}, {"window_name", window}});
  }
  for (auto [accepted, encoding] : {std::pair("gzip", "gzip"), {"identity", "none"}})
    EXPECT_EQ(header(ask("/v1/trending/tts_models", {{"Accept-Encoding", accepted}}), "Content-Encoding"), encoding);

  EXPECT_EQ(ask("/nowhere").status, 404);
  server.ask_to_stop();
  EXPECT_EQ(server.wait(), 0);

  // The last metrics are sent before the server exits. They are per route, and also count requests that matched none,
  // but not those that a filter stopped.
  auto sent = metrics.requests();
  ASSERT_FALSE(sent.empty());
  std::string counted;
  for (const auto& request : sent)
    if (request.path == "/api/v2/series") counted += request.body;
  EXPECT_THAT(counted, HasSubstr(R"("route:/v1/trending/tts_models","method:GET","status_code:200")"));
  EXPECT_THAT(counted, HasSubstr(R"("route:unmatched","method:GET","status_code:404")"));
  EXPECT_THAT(counted, Not(HasSubstr("OPTIONS")));
  EXPECT_THAT(counted, Not(HasSubstr("server_info")));
  EXPECT_TRUE(alerts.requests().empty());
}

TEST_F(ServerTest, SendsAnAlertWhenARequestFails) {
  Transactor mysql(db);
  must(mysql.execute("RENAME TABLE trending_model_analytics TO renamed_for_a_while"));
  auto failed = ask("/v1/trending/tts_models", {{"X-Forwarded-For", "10.3.0.3"}});
  must(mysql.execute("RENAME TABLE renamed_for_a_while TO trending_model_analytics"));
  EXPECT_EQ(failed.status, 500);
  EXPECT_THAT(failed.body, Not(HasSubstr("trending_model_analytics")));
  auto pages = alerts.wait_for_requests(1);
  ASSERT_EQ(pages.size(), 1u);
  EXPECT_THAT(pages[0].body, HasSubstr(" on GET /v1/trending/tts_models"));
  EXPECT_THAT(pages[0].body, HasSubstr("trending_model_analytics' doesn't exist"));
  EXPECT_THAT(pages[0].body, HasSubstr(header(failed, "x-trace-id")));
  EXPECT_THAT(pages[0].body, HasSubstr("10.3.0.3"));
  EXPECT_EQ(ask("/v1/trending/tts_models").body,
            R"({"success":true,"top_trending":{},"top_trending_by_language_code":{}})");
}

TEST_F(ServerTest, CompletesPendingRequestsBeforeItStops) {
  constexpr int count = 100;
  // All further queries of the table wait behind this statement, which itself waits for the transaction. LOCK TABLES
  // would be simpler, but MySQL can't prepare it.
  auto reader = must(db.pool().begin());
  must(Transactor(reader).fetch_one<int>("SELECT COUNT(*) FROM trending_model_analytics"));
  std::jthread blocker([&] { EXPECT_TRUE(Transactor(db).execute("TRUNCATE TABLE trending_model_analytics")); });
  wait_for_blocked_statement(db);
  std::atomic<int> answered = 0;
  std::vector<std::thread> clients;
  for (int i = 0; i < count; ++i)
    clients.emplace_back([&] { answered += ask("/v1/trending/tts_models").status == 200; });
  runtime::sleep_for(500ms);
  server.ask_to_stop();
  runtime::sleep_for(500ms);
  EXPECT_EQ(answered, 0);
  must(reader.commit());
  for (auto& client : clients) client.join();
  EXPECT_EQ(answered, count);
  EXPECT_EQ(server.wait(), 0);
}

TEST(ServerBackground, PollsBansAndModelsEndsExpiredChallengesAndRefillsYearlyPlans) {
  TestDatabase db;
  db.insert("ip_address_bans", {{"ip_address", "10.4.0.4"}, {"mod_user_token", make_user(db)}});
  db.insert("user_login_challenges", {{"status", "pending"}, {"expires_at", utc_now() - 1min}});
  db.insert("voice_conversion_models", {{"model_type", "unheard_of"}});
  db.insert("user_subscriptions", {{"subscription_namespace", "zentile"},
                                   {"subscription_product_slug", "zentile_pro"},
                                   {"maybe_stripe_subscription_id", "sub_1"},
                                   {"maybe_stripe_recurring_interval", "year"},
                                   {"maybe_stripe_subscription_status", "active"},
                                   {"maybe_stripe_invoice_is_paid", true},
                                   {"current_billing_period_start_at", utc_now() - 40 * 24h},
                                   {"current_billing_period_end_at", utc_now() + 325 * 24h}});
  ServerProcess server({{"MYSQL_URL", db.url()},
                        {"POLL_MODEL_TOKEN_STARTUP_WAIT_DURATION_SECS", "0"},
                        {"POLL_MODEL_TOKEN_BETWEEN_WAIT_DURATION_SECS", "0"}});
  auto status_for = [&](std::string ip) {
    return must(http::fetch({.url = server.url() + "/", .headers = {{"X-Forwarded-For", std::move(ip)}}})).status;
  };
  EXPECT_TRUE(eventually([&] { return status_for("10.4.0.4") == 403; }));
  EXPECT_EQ(status_for("10.4.0.5"), 200);
  EXPECT_TRUE(eventually([&] {
    return must(Transactor(db).fetch_one<std::string>(
               "SELECT CONCAT_WS(' ', status, maybe_failure_type) FROM user_login_challenges")) == "failed expired";
  }));
  EXPECT_TRUE(eventually(
      [&] { return must(Transactor(db).fetch_optional<uint64_t>("SELECT monthly_credits FROM wallets")) == 3750; }));
  // No response shows what the server knows about the models, so this checks the log. These are read last, and only if
  // the weights could be read.
  EXPECT_TRUE(server.wait_for_log("Error polling voice conversion model token info: "));
}

TEST(ServerBackground, ReportsThatTheKeysOfFalCannotBeFetched) {
  StandIn publisher;
  publisher.answer("GET", "/keys", {.status = 404});
  const std::pair<std::string, bool> addresses[] = {{publisher.url() + "/keys", true}, {"", false}};
  for (const auto& [address, is_reported] : addresses) {
    TestDatabase db;
    ServerProcess server({{"MYSQL_URL", db.url()}, {"FAL_WEBHOOK_KEYS_URL", address}});
    if (is_reported) { EXPECT_TRUE(server.wait_for_log("FAL_WEBHOOK_KEYS_URL: downloading fal's webhook keys")); }
    EXPECT_EQ(server.stop(), 0);
    EXPECT_EQ(server.log().contains("All results of fal are rejected"), is_reported) << server.log();
  }
}

TEST(ServerHealth, FollowsTheDatabase) {
  TestService mariadb("mariadb");
  StandIn alerts;
  alerts.answer("POST", "/v1/alerts", {.status = 201});
  ServerProcess server({{"MYSQL_URL", mariadb.url()},
                        {"MYSQL_ACQUIRE_TIMEOUT_SECONDS", "1"},
                        {"HEALTH_CHECK_INTERVAL_SECS", "1"},
                        {"ENABLE_PAGING", "true"},
                        {"ROOTLY_API_KEY", "key"},
                        {"ROOTLY_API_URL", alerts.url()}});
  auto eventually_returns = [&](int status) {
    for (auto deadline = runtime::after(20s); runtime::Clock::now() < deadline; runtime::sleep_for(100ms))
      if (must(http::fetch({.url = server.url() + "/_status"})).status == status) return true;
    return false;
  };
  EXPECT_TRUE(eventually_returns(200));
  auto alerts_before = alerts.requests().size();  // the first health check may have been too early
  mariadb.stop();
  EXPECT_TRUE(eventually_returns(500));
  EXPECT_GT(alerts.wait_for_requests(alerts_before + 1).size(), alerts_before);
  mariadb.start();
  EXPECT_TRUE(eventually_returns(200));
}

TEST(ServerStart, EndsWithAClearMessageOnBadSettings) {
  StandIn other;
  auto taken = other.url().substr(std::string_view("http://").size());
  struct {
    std::string name, value, message;
  } cases[] = {
      {"COOKIE_SIGNING_SECRET", "", "COOKIE_SIGNING_SECRET can't be used"},
      {"MYSQL_URL", "mysql://lumora:wrong@127.0.0.1:1/lumora", "127.0.0.1"},
      {"MYSQL_URL", "mysql://lumora:hush@127.0.0.1/lumora?sslmode=REQUIRED", "other than ssl-mode and ssl-ca"},
      {"REDIS_0_URL", "rediss://:hush@127.0.0.1:6379", "expected redis://"},
      {"REDIS_0_URL", "redis://:hush@127.0.0.1:63x9", "expected redis://"},
      {"REDIS_0_URL", "redis://:hush@127.0.0.1:6379/cache", "database is not a number"},
      {"REDIS_0_URL", "redis://127.0.0.1:6379?password=hush", "REDIS_0_URL can't be used"},
      {"ELASTICSEARCH_URL", "localhost:9200", "ELASTICSEARCH_URL can't be used"},
      {"ELASTICSEARCH_URL", "http://ann:hush@localhost:9200?pretty", "ELASTICSEARCH_URL can't be used"},
      {"NUM_WORKERS", "many", "'NUM_WORKERS' can't be used"},
      {"LIMITER_LOGGED_IN_MAX_REQUESTS", "-1", "'LIMITER_LOGGED_IN_MAX_REQUESTS' can't be used"},
      {"BANNED_CIDRS_FILE", "/nowhere", "BANNED_CIDRS_FILE can't be read from /nowhere"},
      {"BANNED_IP_ADDRESSES_FILE", "/nowhere", "BANNED_IP_ADDRESSES_FILE can't be read from /nowhere"},
      {"PREMIUM_PLANS_CONFIG_FILE", "/nowhere", "PREMIUM_PLANS_CONFIG_FILE can't be read from /nowhere"},
      {"DISABLED_ENDPOINTS_FILE", "README.md", "DISABLED_ENDPOINTS_FILE can't be read from README.md"},
      {"BIND_ADDRESS", "127.0.0.1:99999", "FATAL: Failed to bind to address '127.0.0.1:99999'"},
      {"BIND_ADDRESS", taken, "Address already in use"},
  };
  for (const auto& c : cases) {
    auto ended = run_with_invalid_settings({{c.name, c.value}});
    EXPECT_EQ(ended.status(), "exit status: 1") << c.name;
    EXPECT_THAT(ended.error_output, HasSubstr(c.message));
    EXPECT_THAT(ended.error_output, testing::Not(HasSubstr("hush")));
  }
}

// The working directory contains no other settings, so each start ends with an error.
TEST(ServerStart, RejectsABadDotenvFileUnlessThisIsDevelopment) {
  constexpr std::string_view good = "A=1\n", bad = "A=1\nmistake\nSERVER_ENVIRONMENT=production\n";
  constexpr std::string_view rejected = "/.env, line 2: the '=' is missing",
                             accepted = "present:\n\n    ---> \"COOKIE_SIGNING_SECRET\"";  // it has no built-in value
  const struct {
    std::string_view environment, file, message;
  } cases[] = {
      {"SERVER_ENVIRONMENT=production", good, accepted},
      {"SERVER_ENVIRONMENT=production", bad, rejected},
      {"-uSERVER_ENVIRONMENT", good, accepted},
      {"-uSERVER_ENVIRONMENT", bad, rejected},
      {"SERVER_ENVIRONMENT=development", bad, accepted},
      {"SERVER_ENVIRONMENT=staging", good, "couldn't parse environment"},
  };
  auto program = std::filesystem::read_symlink("/proc/self/exe").replace_filename("lumora_web");
  auto folder = must(ScopedTempDirCreator::auto_setup().new_tempdir("server"));
  // Keeps the server from looking for a checkout, and its settings, further up.
  std::ofstream(folder.path() / ".git") << "";
  for (const auto& c : cases) {
    SCOPED_TRACE(fmt::format("{}, {}", c.environment, c.file));
    std::ofstream(folder.path() / ".env") << c.file;
    auto ended = must(process::run({.arguments = {"env", "-C", folder.path(), std::string(c.environment), program}}));
    EXPECT_EQ(ended.status(), "exit status: 1");
    EXPECT_THAT(ended.error_output, HasSubstr(c.message));
  }
}
