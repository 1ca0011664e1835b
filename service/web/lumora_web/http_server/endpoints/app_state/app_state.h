#pragma once
// What front ends ask for first. These parts of the answer have endpoints of their own as well.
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
// The banner that operators want shown.
std::optional<AppStateStatusAlertInfo> get_status_alert(const StaticFeatureFlags& flags);

struct AppStateUserLocale {
  std::vector<std::string> full_language_tags, language_codes;  // "en-US" and "en", side by side
};
// As the browser prefers, unless "force-locale" says otherwise.
AppStateUserLocale get_user_locale(const http::Request& request);
