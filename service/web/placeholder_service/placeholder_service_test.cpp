/*
 * Checks the placeholder at two levels. The first two tests call the routes directly, which allows
 * exact comparison of bodies for many alert settings. The last two start the real program, because
 * the middleware, the reading of settings and the exit codes only come into play there.
 */
#include <gmock/gmock.h>

#include "lib/bootstrap/bootstrap.h"
#include "lib/http_client/http_client.h"
#include "service/web/placeholder_service/endpoints.h"
#include "tests/testing/running_program.h"
#include "tests/testing/test_database.h"

using testing::HasSubstr;

// Builds the routes anew for each request and bypasses the middleware, so the headers it adds
// cannot be tested this way.
static http::Response get(const ServerState& state, std::string path, std::string method = "GET") {
  http::Request request;
  request.method = method;
  request.path = path;
  return build_routes(state)(request);
}

TEST(PlaceholderService, ShowsTheStatusAlertInTwoSpellings) {
  struct Case {
    // The expected JSON, with CATEGORY where each endpoint puts its own spelling.
    std::optional<std::string> category, message;
    std::string alert;
  };
  // The cases cover blanks around both values, quotes that need escaping, a category in the output
  // spelling that is not accepted as input, and a blank message that still makes an alert.
  for (auto& [category, message, alert] : std::vector<Case>{
           {{}, {}, "null"},
           {" down_for_maintenance\n", {}, R"({"maybe_category":"CATEGORY","maybe_message":null})"},
           {"down_for_maintenance", "\"soon\" ", R"({"maybe_category":"CATEGORY","maybe_message":"\"soon\""})"},
           {"DownForMaintenance", {}, "null"},
           {{}, "  ", R"({"maybe_category":null,"maybe_message":""})"}}) {
    ServerState state{"host-1", category, message, ""};
    // Works on a copy of alert, so that CATEGORY is still there for the second endpoint.
    auto expected = [&](std::string_view spelling) {
      auto text = alert;
      // 8 is the length of CATEGORY. Cases without a category have nothing to replace.
      if (auto at = text.find("CATEGORY"); at != text.npos) text.replace(at, 8, spelling);
      return "\"maybe_alert\":" + text;
    };
    EXPECT_EQ(get(state, "/v1/status_alert_check").body,
              "{\"success\":true," + expected("down_for_maintenance") + ",\"refresh_interval_millis\":60000}");
    // Only this part of the longer body is compared. The locale key after it proves that the alert
    // ends where expected.
    EXPECT_TRUE(get(state, "/v1/app_state").body.contains(expected("DownForMaintenance") + ",\"locale\":")) << alert;
  }
}

TEST(PlaceholderService, RespondsToItsPathsAndRejectsAllOthers) {
  ServerState state{"host-1", {}, {}, "https://chat.example/x"};
  auto status = get(state, "/_status").body;
  // The time differs in every run, so the comparison stops after the first two digits of the year
  // and resumes behind the timestamp.
  EXPECT_TRUE(status.starts_with(R"({"success":true,"is_healthy":true,"last_db_time":"20)")) << status;
  EXPECT_TRUE(status.ends_with(R"("healthy_check_consecutive_count":1234,"unhealthy_check_consecutive_count":null,)"
                               R"("server_build_sha":"aabbcc","server_hostname":"hostname"})"))
      << status;
  auto page = get(state, "/").body;
  EXPECT_TRUE(page.starts_with(" <h1>We're Sorry!") && page.ends_with("lumora-web instance: host-1</em></p> ")) << page;
  EXPECT_TRUE(page.contains(R"(<a href="https://chat.example/x">Join our Discord to find out!</a>)")) << page;

  EXPECT_EQ(get(state, "/", "POST").status, 405);
  // The first path differs from a known one only by its final slash, which is enough to make it
  // unknown.
  for (auto path : {"/v1/app_state/", "/v2/app_state", "/webhooks"}) {
    auto pushed_back = get(state, path, "POST");
    EXPECT_EQ(pushed_back.status, 429);
    EXPECT_EQ(pushed_back.body, "{\"success\": false}");
  }
}

TEST(PlaceholderService, LetsWebSitesReadItsResponses) {
  RunningProgram service("placeholder_service", {{"SERVER_ENVIRONMENT", "PROD"},
                                                 {"CORS_ALLOWED_ORIGINS", "https://app.example"},
                                                 {"FF_STATUS_ALERT_CUSTOM_MESSAGE", "Back at noon"}});
  auto url = "http://" + service.listening_address();
  // Every answer must carry the headers of three middlewares, including the 429 below.
  auto ask = [&](std::string path) {
    auto answer = must(http::fetch({.url = url + path, .headers = {{"Origin", "https://app.example"}}}));
    EXPECT_EQ(answer.headers.get("X-Backend-Hostname"), hostname_or("")) << path;
    EXPECT_EQ(answer.headers.get("Access-Control-Allow-Origin"), "https://app.example") << path;
    EXPECT_EQ(answer.headers.get("Cache-Control"), "no-store") << path;
    return answer;
  };
  // The query string must not keep the route from being found.
  EXPECT_THAT(ask("/v1/app_state?v=2").body, HasSubstr(R"("maybe_message":"Back at noon")"));
  EXPECT_THAT(ask("/v1/stats/queues").body,
              testing::EndsWith(R"("pending_stable_diffusion":12345}},"legacy_tts":{"pending_job_count":12345}})"));
  EXPECT_EQ(ask("/v1/session").status, 429);
  EXPECT_EQ(service.stop(), 0);
  // 18 is the size of the body in bytes.
  EXPECT_THAT(service.log(), HasSubstr(R"("GET /v1/session HTTP/1.1" 429 18)"));
}

TEST(PlaceholderService, DoesNotStartWithAWrongSetting) {
  // The first three values are refused while the settings are read. env_args takes BIND_ADDRESS as
  // it is, so that error comes only from binding.
  for (auto [name, value, said] : {std::tuple{"NUM_WORKERS", "0", "must be greater than 0"},
                                   {"ENABLE_GZIP", "TRUE", "Can't parse value"},
                                   {"SERVER_ENVIRONMENT", "Production", "invalid server environment"},
                                   {"BIND_ADDRESS", "localhost", "no port"}}) {
    // The program must end by itself here, with the reason in its error output.
    auto ended = run_program("placeholder_service", {{name, value}});
    EXPECT_EQ(ended.code, 1) << name;
    EXPECT_THAT(ended.error_output, HasSubstr(said));
  }
}
