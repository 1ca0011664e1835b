/*
 * Records where a visitor came from: it takes a URL from the request, splits off the domain and
 * the utm parameters, and inserts a row with the IP address and a visitor token. The token travels
 * in a cookie, so later visits from the same browser are stored under the same one. A request
 * without any URL is answered with success and stores nothing.
 */
#include "lib/deprecated/http_server_common/request.h"
#include "lib/log/log.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/web_referrals/web_referrals.h"
#include "service/web/lumora_web/http_server/web_utils/limit_storing.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct LogWebReferralRequest {
  std::optional<std::string> maybe_referral_url;
};

// The URL in the body wins. If it is missing or blank the Referer header is used, and an empty
// header counts as none.
std::optional<std::string> referral_url(const Call& call, const LogWebReferralRequest& request) {
  if (auto url = trim_or_empty(request.maybe_referral_url)) return url;
  auto referer = get_request_header_optional(call.request, "Referer");
  return referer && !referer->empty() ? referer : std::nullopt;
}

// Returns the first value with this name, truncated to 150 characters.
std::optional<std::string> extract_query_param(const Url& url, std::string_view name) {
  // Names must match exactly, including case. A parameter that is present but empty gives an empty
  // string, not nullopt.
  for (const auto& [key, value] : http::parse_query(url.query))
    if (key == name) return truncate_str(value, 150);
  return std::nullopt;
}

// Only the stored URL is cut to 255 characters. Parsing uses the full text, so parameters beyond
// the cut are still found.
mysql_queries::WebReferral referral_from(const std::string& text) {
  mysql_queries::WebReferral referral{.url = truncate_str(text, 255)};
  std::string encoded;  // links that were written by hand may contain spaces
  for (char c : text) encoded += c == ' ' ? "%20" : std::string(1, c);
  auto url = Url::parse(encoded);
  if (!url) return referral;  // the visit still counts
  if (!url->host.empty()) referral.domain = url->host;
  referral.utm_source = extract_query_param(*url, "utm_source");
  referral.utm_medium = extract_query_param(*url, "utm_medium");
  referral.utm_campaign = extract_query_param(*url, "utm_campaign");
  return referral;
}

Result<JsonReply<SimpleGenericJsonSuccess>, CommonWebError> log_web_referral(Call& call,
                                                                             LogWebReferralRequest request) {
  JsonReply response(SimpleGenericJsonSuccess{});
  auto text = referral_url(call, request);
  if (!text) return response;
  // Comes after the check for a URL, so requests that store nothing don't count toward the limit.
  TRY(limit_storing(call, find_user_session(call).value_or(std::nullopt)));  // an invalid cookie counts as no login
  auto referral = referral_from(*text);
  referral.ip_address = get_request_ip(call.request);

  const auto& cookies = call.server.visitor_cookies;
  if (auto visitor = cookies.get_avt_token_from_request(call.request)) {
    referral.anonymous_visitor_token = *visitor;
  } else {
    // The same new token goes into the row and into the cookie, which is what links this visit to
    // the next one. If the cookie can't be made, the request fails before anything is inserted.
    referral.anonymous_visitor_token = AnonymousVisitorTrackingToken::generate();
    auto cookie = cookies.make_new_cookie_with_apriori_token(referral.anonymous_visitor_token, call.request);
    if (!cookie) {
      log_warn("AVT cookie creation error: {}", cookie.error().debug());
      return fail(CommonWebError(CommonWebError::UncaughtServerError));
    }
    response.headers.add("Set-Cookie", cookie->to_set_cookie());
  }
  TRY(mysql_queries::log_failure(LogLevel::Warn, "Error inserting web referral",
                                 insert_web_referral(call.server.mysql, referral)));
  log_info("Recorded web referral: {}", referral.url);
  return response;
}

}  // namespace

http::Response log_web_referral_handler(Call& call) { return answer(call, log_web_referral); }
