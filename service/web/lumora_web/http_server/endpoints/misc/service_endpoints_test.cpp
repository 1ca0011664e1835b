// Tests of the small endpoints that need no session.
#include <gmock/gmock.h>

#include <thread>

#include "lib/time/time.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "service/web/lumora_web/threads/background_tasks.h"
#include "tests/testing/eventually.h"
#include "tests/testing/test_service.h"

using testing::MatchesRegex;
using namespace std::chrono_literals;

// Fills the server's state with fixed values first, so that the bodies in the table can be
// compared as a whole.
TEST(ServiceEndpoints, RespondWithoutASession) {
  TestServer server;
  server.state->build_sha = "0123456789abcdef";
  server.state->env_config.community_chat_url = "https://example.com/chat";
  // The spaces test the trimming: the expected alert below contains the category without them.
  server.state->feature_flags.status_alert_category = " down_for_maintenance ";
  // The subtag of the model becomes the key "en" in the expected trending list, and each of the
  // two analytics rows becomes one window under it.
  server.db.insert("tts_models", {{"token", "TM:1"}, {"ietf_primary_language_subtag", "en"}});
  for (auto window : {"all_time", "last_3_days"})
    server.db.insert("trending_model_analytics",
                     {{"model_token", "TM:1"}, {"model_type", "tts"}, {"window_name", window}});
  struct {
    const char* path;
    int status;
    const char* body;
  } cases[] = {
      {"/server_info", 200, R"({"success":true,"server_build_sha":"0123456789abcdef","server_hostname":"test-host"})"},
      {"/v1/status_alert_check", 200,
       R"({"success":true,"maybe_alert":{"maybe_category":"down_for_maintenance","maybe_message":null},)"
       R"("refresh_interval_millis":60000})"},
      {"/detect_locale", 200, R"({"success":true,"full_language_tags":["de-CH","fr"],"language_codes":["de","fr"]})"},
      {"/", 200,
       R"( <h1>hello!</h1> <p>Are you looking for an API? <a href="https://example.com/chat">Join our Discord!</a></p> )"
       R"(<p>Maybe you want to work with us? We can pay! Get in touch!</p> )"
       R"(<p><em>lumora-web instance: test-host</em></p> )"},
      {"/no-such-path", 404, "<h1>not found</h1>"},
      {"/v1/trending/tts_models", 200,
       R"({"success":true,"top_trending":{},"top_trending_by_language_code":)"
       R"({"en":{"all_time":["TM:1"],"last_3_days":["TM:1"]}}})"},
      {"/v1/dev/basic_input_error", 400,
       R"({"success":false,"error_code":400,"error_code_str":"Bad Request","message":"testing"})"},
      {"/v1/dev/input_error", 400,
       R"({"fields":[{"field_name":"username","message":"username is taken","max_length":32,"min_length":3},)"
       R"({"field_name":"email","message":"email is invalid","max_length":null,"min_length":null},)"
       R"({"field_name":"password","message":"password is too short","max_length":128,"min_length":8}]})"},
  };
  for (const auto& c : cases) {
    // All requests send the same header, which matters for /detect_locale. There, "!!" is no
    // language and must be missing from the answer, and "de-CH" must be shortened to "de" among
    // the codes.
    auto answer = server.ask("GET", c.path, {{"Accept-Language", "de-CH, fr;q=0.5, !!"}});
    EXPECT_EQ(answer.status, c.status) << c.path;
    EXPECT_EQ(answer.body, c.body);
  }
  // This body contains the current time, so it is matched by a pattern: 10 characters of date, "T"
  // and 8 characters of time, as in 2024-05-01T12:00:00. The ".*" skips the queues in between.
  EXPECT_THAT(
      server.ask("GET", "/v1/stats/queues").body,
      MatchesRegex(R"(\{"success":true,"cache_time":"[-0-9]{10}T[:0-9]{8}","refresh_interval_millis":15000,)"
                   R"("inference":\{"total_pending_job_count":2409539,.*"legacy_tts":\{"pending_job_count":0\}\})"));
}

TEST(HealthCheck, ReportsTheDatabaseAndPagesIfItIsUnhealthy) {
  TestServer server;
  server.state->build_sha = "sha";
  // These seconds are 2024-05-01T12:00:00Z, the startup time expected below.
  server.state->started_at = DateTime(std::chrono::seconds(1714564800));
  // Replaces the sending of alerts by a function that checks them. It shuts the worker down after
  // the first one, so that run_worker() returns at the end of the test.
  server.state->pager = Pager({}, [&](const PagerSettings&, const NotificationDetails& alert) -> Result<void> {
    EXPECT_EQ(alert.title, "Health check unhealthy on test-host");
    EXPECT_THAT(*alert.description, testing::HasSubstr("\nUnhealthy consecutive count: Some(2)\nLast DB time: Some("));
    server.state->pager.shutdown_worker();
    return {};
  });
  auto& health = server.state->database_health;
  auto ask = [&](int status) {
    auto answer = server.ask("GET", "/_status");
    EXPECT_EQ(answer.status, status);
    // Cuts off the uptime, which differs from run to run. If it were missing, find() would return
    // npos, the whole body would remain, and the comparison would fail.
    return answer.body.substr(0, answer.body.find(R"(,"seconds_since_startup":)"));
  };
  // Doubled braces stand for single ones in a format string. The closing brace of the object is
  // absent because ask() cuts the answer before it.
  constexpr auto form = R"({{"success":true,"is_healthy":{},"last_db_time":{},"healthy_check_consecutive_count":{},)"
                        R"("unhealthy_check_consecutive_count":{},"server_build_sha":"sha",)"
                        R"("server_hostname":"test-host","startup_time":"2024-05-01T12:00:00Z")";
  auto time = R"("2024-05-01T12:00:00")";
  // Records the startup time as the database's time too, so both fields show the same moment, one
  // without "Z". The failures below must not erase it.
  health.record_success(server.state->started_at);
  EXPECT_EQ(ask(200), fmt::format(form, true, time, 1, "null"));
  health.record_failure();
  health.record_failure();
  // HEAD gets 200 although two failures are already recorded, while GET gets 500 on the next line.
  EXPECT_EQ(server.ask("HEAD", "/_status").status, 200);
  EXPECT_EQ(ask(500), fmt::format(form, false, time, "null", 2));
  // The alert was only queued until now. The worker runs in this thread, so the expectations in
  // the function above are checked before the test ends.
  server.state->pager.run_worker();
}

// Uses a real database process, because it must be suspended in the middle of the test: its
// connections then stay open but nothing answers.
TEST(HealthCheck, FailsWhileTheDatabaseHangs) {
  TestService mariadb("mariadb");
  TestServer server;
  ServerState& state = *server.state;
  state.mysql = mysql::Pool({.url = mariadb.url()});
  std::vector<std::string> alerts;
  state.pager = Pager({}, [&](const PagerSettings&, const NotificationDetails& alert) -> Result<void> {
    // Keeps only alerts with an error, which are those of the background check. The requests to
    // /_status below cause alerts too, but page() sets no error.
    if (alert.error) alerts.push_back(alert.title + ": " + alert.error->message());  // /_status sends others
    if (alert.title == "last") state.pager.shutdown_worker();
    return {};
  });
  auto status = [&] { return server.ask("GET", "/_status").status; };

  check_database_health_once(state);
  EXPECT_EQ(status(), 200);
  mariadb.suspend();
  // The check blocks while the database is suspended, so it needs its own thread. With 1s it
  // reports the silence after each second, which gives the texts for 1 and 2 seconds below.
  std::thread check([&] { check_database_health_once(state, 1s); });
  // Waits for the second failure, since two alerts are expected at the end.
  EXPECT_TRUE(
      eventually([&] { return state.database_health.get_health_check_status().consecutive_unhealthy_count > 1; }));
  EXPECT_EQ(status(), 500);
  // The check can finish only after the database answers again, so this must come before join().
  // The finished check makes the status healthy once more.
  mariadb.resume();
  check.join();
  EXPECT_EQ(status(), 200);

  // Marks the end of the queue: the alerts from before are handled first, and then this one stops
  // the worker.
  state.pager.enqueue_page({.title = "last"});
  state.pager.run_worker();
  // If there were fewer than two, resize() would add empty strings, and the comparison below would
  // still fail.
  alerts.resize(2);  // on a busy machine, there may be more
  constexpr auto text = "Database health check failed on test-host: the database has not responded for {} seconds";
  EXPECT_THAT(alerts, testing::ElementsAre(fmt::format(text, 1), fmt::format(text, 2)));
}
