/*
 * Issues and reads the signed cookie that recognizes a visitor between requests. To issue one, the
 * payload is written as JSON, signed, and wrapped by the cookie settings, which get the request's
 * headers too. Reading goes the other way: a cookie is picked from the headers, its signature is
 * verified, and only then are its claims parsed. Errors keep their kind until they are converted
 * to a web error.
 */
#include "service/web/lumora_web/http_server/cookies/avt_cookie_manager.h"

#include "lib/json/json.h"
#include "lib/log/log.h"
#include "lib/session_cookies/signed_cookie.h"

namespace {

constexpr std::string_view cookie_name = "visitor";

// Optional fields tell a missing claim from a malformed one: without avt_token the error is
// MissingField, while the number 5 in its place gives PayloadDecodeError.
struct ReadVisitorClaims {
  std::optional<AnonymousVisitorTrackingToken> avt_token;
  std::optional<std::string> cookie_version;
};

}  // namespace

std::string AvtCookiePayloadError::debug() const {
  // Indexed by kind, so the names must keep the order of the enum.
  constexpr std::string_view names[] = {"JwtSigner", "MissingField", "PayloadDecodeError"};
  return std::string(names[kind]) + (signer_error ? "(" + signer_error->debug() + ")" : "");
}

AvtCookiePayloadError::operator CommonWebError() const {
  if (signer_error && signer_error->kind == JwtSignerError::JwtVerifyError)
    return CommonWebError::bad_input("invalid AVT cookie");
  return CommonWebError(Error("visitor cookie: " + debug()));
}

Result<http::Cookie, AvtCookiePayloadError> AvtCookieManager::make_new_cookie(const http::Request& request) const {
  return make_new_cookie_with_apriori_token(AnonymousVisitorTrackingToken::generate(), request);
}

Result<http::Cookie, AvtCookiePayloadError> AvtCookieManager::make_new_cookie_with_apriori_token(
    const AnonymousVisitorTrackingToken& token, const http::Request& request) const {
  auto signed_text = signer_.sign(json::write(AvtCookiePayload{token, "1"}));
  if (!signed_text) return fail(AvtCookiePayloadError{AvtCookiePayloadError::JwtSigner, signed_text.error()});
  return settings_.permanent_cookie(std::string(cookie_name), *std::move(signed_text), request.headers);
}

Result<AvtCookiePayload, AvtCookiePayloadError> AvtCookieManager::decode(std::string_view signed_text) const {
  auto claims = signer_.verify(signed_text);
  if (!claims) return fail(AvtCookiePayloadError{AvtCookiePayloadError::JwtSigner, claims.error()});
  auto read = json::read<ReadVisitorClaims>(*claims);
  if (!read) return fail(AvtCookiePayloadError{AvtCookiePayloadError::PayloadDecodeError});
  if (!read->avt_token || !read->cookie_version)
    return fail(AvtCookiePayloadError{AvtCookiePayloadError::MissingField});
  return AvtCookiePayload{*std::move(read->avt_token), *std::move(read->cookie_version)};
}

Result<std::optional<AvtCookiePayload>, AvtCookiePayloadError> AvtCookieManager::decode_cookie_payload_from_request(
    const http::Request& request) const {
  // A browser can send several cookies of this name, set for different domains, so the search gets
  // the signer too. A lone cookie with a bad signature is still returned here, and decode then
  // reports it.
  auto cookie = find_signed_cookie(request.headers, cookie_name, signer_);
  if (!cookie) return std::nullopt;
  auto payload = decode(*cookie);
  if (payload) return *std::move(payload);
  log_warn("Visitor cookie decode error: {}", payload.error().debug());
  return fail(payload.error());
}

std::optional<AnonymousVisitorTrackingToken> AvtCookieManager::get_avt_token_from_request(
    const http::Request& request) const {
  auto payload = decode_cookie_payload_from_request(request);
  // The first check is for a failed decoding, the second for a request without the cookie.
  if (!payload || !*payload) return std::nullopt;
  return std::move((*payload)->avt_token);
}
