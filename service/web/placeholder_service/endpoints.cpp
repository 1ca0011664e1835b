/*
 * Answers a few status paths with prepared JSON or HTML and pushes everything else back.
 * build_application turns the settings into a ServerState, build_routes gives the handlers their
 * own copies of it, and the middleware goes around the result. The response structs hold their
 * content as default member values, so a handler creates one, fills in the alert if there is one,
 * and passes it to json::write. Member names and their order therefore define the JSON that
 * clients see, and renaming or moving a member changes the format.
 */
#include "service/web/placeholder_service/endpoints.h"

#include "lib/bootstrap/bootstrap.h"
#include "lib/cors/cors.h"
#include "lib/http_server/access_log.h"
#include "lib/http_server/no_store.h"
#include "lib/json/json.h"
#include "lib/text/text.h"
#include "lib/time/time.h"

ServerState ServerState::build(const EnvArgs& args) {
  // The values are matched by position with the members of ServerState. Category and message have
  // the same type, so swapping them would still compile.
  return {hostname_or("hostname-unknown"), args.maybe_status_alert_category, args.maybe_status_alert_custom_message,
          args.community_chat_url};
}

namespace {

// Returns the time as 2024-05-01T13:45:07.250, without an offset. The fraction has 3, 6 or 9 digits, and is left out if
// it is zero.
std::string now() {
  using namespace std::chrono;
  auto time = system_clock::now();
  // Rounding down keeps the remainder between zero and just under one second.
  auto second = floor<seconds>(time);
  auto text = format_rfc3339(second);
  // Removes the Z that marks UTC in RFC 3339.
  text.pop_back();
  auto nanoseconds = duration_cast<std::chrono::nanoseconds>(time - second).count();
  if (nanoseconds == 0) return text;
  // Picks the shortest form that loses nothing. 250,000,000 ns gives .250, while 1,500,000 ns is
  // no whole number of milliseconds and gives .001500. The padding keeps the leading zeros,
  // without which .001500 would read as .1500.
  if (nanoseconds % 1'000'000 == 0) return fmt::format("{}.{:03}", text, nanoseconds / 1'000'000);
  if (nanoseconds % 1'000 == 0) return fmt::format("{}.{:06}", text, nanoseconds / 1'000);
  return fmt::format("{}.{:09}", text, nanoseconds);
}

constexpr int refresh_interval_millis = 60'000;
constexpr int some_job_count = 12345;

struct HealthCheckResponse {
  bool success = true, is_healthy = true;
  // Evaluated anew for each response object. It is the clock of this process, as no database is
  // asked.
  std::string last_db_time = now();
  // The second count stays empty and is written as null.
  std::optional<int> healthy_check_consecutive_count = 1234, unhealthy_check_consecutive_count;
  std::string server_build_sha = "aabbcc", server_hostname = "hostname";
};

// The two endpoints that return an alert spell its category differently.
template <reflect::FixedString DownForMaintenance>
struct StatusAlert {
  // Either member may be empty on its own and is then written as null. The template argument is
  // the spelling that goes into maybe_category.
  std::optional<std::string> maybe_category, maybe_message;

  static std::optional<StatusAlert> of(const ServerState& state) {
    StatusAlert alert;
    auto& category = state.maybe_status_alert_category;
    // Only this spelling is recognized in the setting, with blanks around it ignored. Any other
    // category is treated as if none were set, so DownForMaintenance alone gives no alert.
    if (category && trim(*category) == "down_for_maintenance") alert.maybe_category = std::string(DownForMaintenance);
    // A message of blanks becomes an empty string, which still counts as a message and produces an
    // alert.
    if (auto& message = state.maybe_status_alert_custom_message) alert.maybe_message = std::string(trim(*message));
    if (!alert.maybe_category && !alert.maybe_message) return std::nullopt;
    return alert;
  }
};
using StatusAlertInfo = StatusAlert<"down_for_maintenance">;
using AppStateAlert = StatusAlert<"DownForMaintenance">;

struct StatusAlertResponse {
  bool success = true;
  std::optional<StatusAlertInfo> maybe_alert;
  // Without the leading :: the name would refer to the member itself, not to the constant.
  int refresh_interval_millis = ::refresh_interval_millis;
};

struct AppStateServerInfo {
  std::string build_sha = "aabbcc", build_sha_short = "aabbcc", hostname = "hostname";
};
struct AppStateUserLocale {  // g++ 12 crashes on reflected records with = {"..."} here
  std::vector<std::string> full_language_tags = std::vector<std::string>(1, "en-US");
  std::vector<std::string> language_codes = std::vector<std::string>(1, "en");
};
// Nothing is permitted, in line with is_logged_in being false in AppStateResponse.
struct LegacyPermissionFlags {
  bool can_use_tts = false, can_use_w2l = false;
  bool can_delete_own_tts_results = false, can_delete_own_w2l_results = false, can_delete_own_account = false;
  bool can_upload_tts_models = false, can_upload_w2l_templates = false;
  bool can_delete_own_tts_models = false, can_delete_own_w2l_templates = false;
  bool can_approve_w2l_templates = false;
  bool can_edit_other_users_profiles = false, can_edit_other_users_tts_models = false;
  bool can_edit_other_users_w2l_templates = false;
  bool can_delete_other_users_tts_models = false, can_delete_other_users_tts_results = false;
  bool can_delete_other_users_w2l_templates = false, can_delete_other_users_w2l_results = false;
  bool can_ban_users = false, can_delete_users = false;
};
struct AppStatePermissions {
  bool is_moderator = false;
  std::vector<std::string> feature_flags;
  LegacyPermissionFlags legacy_permission_flags;
};
struct AppStateResponse {
  bool success = true;
  int refresh_interval_millis = ::refresh_interval_millis;
  AppStateServerInfo server_info;
  std::optional<AppStateAlert> maybe_alert;
  AppStateUserLocale locale;
  bool is_logged_in = false, is_banned = false;
  // Never filled in, so clients see null, as for a visitor without an account.
  std::optional<std::string> maybe_user_info;
  AppStatePermissions permissions;
  std::optional<std::string> maybe_premium;
};

struct ByQueueStats {
  int pending_face_animation_jobs = some_job_count, pending_rvc_jobs = some_job_count;
  int pending_svc_jobs = some_job_count, pending_tacotron2_jobs = some_job_count;
  int pending_voice_designer = some_job_count, pending_stable_diffusion = some_job_count;
};
struct ModernInferenceQueueStats {
  // The totals are the same fixed number as each single queue, not the sum of by_queue.
  int total_pending_job_count = some_job_count, pending_job_count = some_job_count;
  ByQueueStats by_queue;
};
struct LegacyQueueDetails {
  int pending_job_count = some_job_count;
};
struct GetUnifiedQueueStatsSuccessResponse {
  bool success = true;
  std::string cache_time = now();
  int refresh_interval_millis = ::refresh_interval_millis;
  ModernInferenceQueueStats inference;
  LegacyQueueDetails legacy_tts;
};

template <class Body>
http::Response as_json(const Body& body) {
  return {.headers = {{"Content-Type", "application/json"}}, .body = json::write(body)};
}

template <class Body>
http::Response with_alert(const ServerState& state) {
  Body body;
  // Takes the alert type from the body's own member, so each endpoint gets its spelling without
  // naming it here.
  body.maybe_alert = decltype(body.maybe_alert)::value_type::of(state);
  return as_json(body);
}

http::Response outage_page(const ServerState& state) {
  // This is a format string. The first pair of braces takes the chat URL and the second the
  // hostname, and a literal brace added to the page would have to be doubled.
  constexpr auto page =
      R"( <h1>We're Sorry! We appear to be having an outage!</h1> <p>Wondering what's up? <a href="{}">Join our )"
      R"(Discord to find out!</a></p> <p>Maybe you want to work with us? We can pay! Get in touch!</p> )"
      R"(<p><em>lumora-web instance: {}</em></p> )";
  return {.headers = {{"Content-Type", "text/html; charset=utf-8"}},
          .body = fmt::format(page, state.community_chat_url, state.hostname)};
}

http::Response push_back(http::Request&) {
  // Written by hand with a blank after the colon, which makes it 18 bytes long. The tests compare
  // both the text and the logged size.
  return {
      .status = 429, .headers = {{"Content-Type", "application/json; charset=utf-8"}}, .body = R"({"success": false})"};
}

http::Middleware name_host(std::string hostname) {
  // The header is set after the inner handler has run, so it is also on the 429 responses.
  return [hostname](http::Request& request, const http::Handler& next) {
    auto response = next(request);
    response.headers.set("X-Backend-Hostname", hostname);
    return response;
  };
}

}  // namespace

http::Router build_routes(const ServerState& state) {
  http::Router routes;
  // Capturing by value copies the whole ServerState into the handler. A reference would dangle,
  // because build_application passes in a local variable that is gone when the first request
  // arrives.
  routes.add({"GET", "/", [=](auto&) { return outage_page(state); }});
  routes.add({"GET", "/_status", [](auto&) { return as_json(HealthCheckResponse{}); }});
  routes.add({"GET", "/v1/app_state", [=](auto&) { return with_alert<AppStateResponse>(state); }});
  routes.add({"GET", "/v1/stats/queues", [](auto&) { return as_json(GetUnifiedQueueStatsSuccessResponse{}); }});
  routes.add({"GET", "/v1/status_alert_check", [=](auto&) { return with_alert<StatusAlertResponse>(state); }});
  // Applies to unknown paths with whatever method. A known path with the wrong method gets 405
  // instead.
  routes.set_not_found(push_back);
  return routes;
}

http::Handler build_application(const EnvArgs& args) {
  // %{HOSTNAME}e names an environment variable, not the hostname in ServerState.
  constexpr auto log_format =
      R"([placeholder-service] [%{HOSTNAME}e] %{X-Forwarded-For}i "%r" %s %b "%{Referer}i" "%{User-Agent}i" %T)";
  auto state = ServerState::build(args);
  // The middleware is handed to wrap in the order of this list, so a new entry's position is part
  // of its behavior.
  std::vector<http::Middleware> around{http::no_store()};
  if (args.enable_gzip) around.push_back(http::compression());
  around.push_back(name_host(state.hostname));
  around.push_back(http::access_log(log_format));
  around.push_back(cors(build_cors_config(args.server_environment)));
  return http::wrap(std::move(around), build_routes(state));
}
