#pragma once
// Parts of the application state, which front ends request first. Each part also has its own endpoint.
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/state/server_state.h"

struct AppStateServerInfo {
  std::string build_sha, build_sha_short, hostname;
};
AppStateServerInfo get_server_info(const ServerState& server);

enum class AppStateStatusAlertCategory : uint8_t { DownForMaintenance };
constexpr auto words_of(AppStateStatusAlertCategory) { return words("down_for_maintenance"); }

struct AppStateStatusAlertInfo {
  std::optional<AppStateStatusAlertCategory> maybe_category;
  std::optional<std::string> maybe_message;
};
// Returns the banner that operators have set, or nullopt.
std::optional<AppStateStatusAlertInfo> get_status_alert(const StaticFeatureFlags& flags);

struct AppStateUserLocale {
  std::vector<std::string> full_language_tags, language_codes;  // "en-US" and "en", at the same index
};
// Returns the languages that the browser prefers, unless a cookie or header "force-locale" overrides them.
AppStateUserLocale get_user_locale(const http::Request& request);
