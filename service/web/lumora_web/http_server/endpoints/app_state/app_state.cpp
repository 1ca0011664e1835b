/*
 * Gathers three parts of the application state: the build and host of the server, the alert set by
 * operators, and the languages of the client. Each function depends only on its argument, and the
 * two about alerts and locale accept missing values.
 */
#include "service/web/lumora_web/http_server/endpoints/app_state/app_state.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/http/cookie.h"
#include "lib/language_tags/language_tag.h"
#include "lib/log/log.h"
#include "lib/text/text.h"

AppStateServerInfo get_server_info(const ServerState& server) {
  return {server.build_sha, truncate_str(server.build_sha, 8), server.hostname};
}

std::optional<AppStateStatusAlertInfo> get_status_alert(const StaticFeatureFlags& flags) {
  AppStateStatusAlertInfo alert;
  // The category must match exactly after trimming. An unknown one, or one in other letter case,
  // counts as not set and does not hide the message.
  if (flags.status_alert_category)
    alert.maybe_category = find_str<AppStateStatusAlertCategory>(trim(*flags.status_alert_category));
  if (flags.status_alert_custom_message) alert.maybe_message = trim(*flags.status_alert_custom_message);
  // A message of spaces is trimmed to an empty text but is still present, so it produces an alert.
  if (!alert.maybe_category && !alert.maybe_message) return std::nullopt;
  return alert;
}

// The first source found wins: the cookie, then the header, then Accept-Language. A request with
// none of them gets "en".
static std::string accepted_languages(const http::Request& request) {
  constexpr std::string_view forced = "force-locale";
  if (auto cookie = http::find_cookie(request.headers, forced)) {
    log_warn("Overriding default accept language with custom value (from cookie)");
    return std::string(*cookie);
  }
  if (auto header = get_request_header_optional(request, forced)) {
    log_warn("Overriding default accept language with custom value (from header)");
    return *header;
  }
  return get_request_header_optional(request, "Accept-Language").value_or("en");
}

AppStateUserLocale get_user_locale(const http::Request& request) {
  AppStateUserLocale locale;
  for (auto& tag : parse_accept_language(accepted_languages(request))) {
    // Both lists grow together, so that an index refers to the same language in each.
    locale.full_language_tags.push_back(std::move(tag.text));
    locale.language_codes.push_back(std::move(tag.primary_language));
  }
  return locale;
}
