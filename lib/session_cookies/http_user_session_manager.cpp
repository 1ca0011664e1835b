/*
 * Turns a session into a signed text, sends it as a cookie, and reads it back from later requests.
 * Writing goes from `claims_of` through the signer into the cookie. Reading starts in
 * `signed_session_of`, which finds the signed text, and continues in `decode`, which verifies it
 * and extracts the tokens. A request without a session yields nullopt, and is no error.
 */
#include "lib/session_cookies/http_user_session_manager.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/json/json.h"
#include "lib/log/log.h"
#include "lib/session_cookies/signed_cookie.h"

namespace {

constexpr std::string_view cookie_name = "session";

struct WrittenClaims {
  std::string session_token, user_token, version;
};
// The fields are optional so that `decode` can tell which are missing: a session token is
// required, a user token isn't. The version is written but not read.
struct ReadClaims {
  std::optional<std::string> session_token, user_token;
};

using PayloadError = HttpUserSessionPayloadError;

PayloadError from_signer(JwtSignerError error) { return {PayloadError::JwtSigner, error}; }

// The cookie takes precedence, and the header of the same name is looked at only if no cookie is
// found. The header's text isn't verified here, so callers must pass the result to `decode`.
Result<std::optional<std::string>, PayloadError> signed_session_of(const http::Request& request,
                                                                   const JwtSigner& signer) {
  if (auto cookie = find_signed_cookie(request.headers, cookie_name, signer)) return std::string(*cookie);
  auto header = request.header(cookie_name);
  if (!header) return std::nullopt;
  if (is_readable_header_value(*header)) return std::string(*header);
  log_warn("Failed to read session HTTP header as str: {}", "it contains bytes that are not visible ASCII");
  return fail(PayloadError{PayloadError::HttpSessionHeaderError});
}

}  // namespace

std::string PayloadError::display() const {
  switch (kind) {
    // This kind must come with a `signer_error`, as `from_signer` ensures.
    case JwtSigner: return "session signature error: " + signer_error->display();
    case HttpSessionHeaderError: return "the session header contains bytes that are not visible ASCII";
    case MissingField: return "the session payload is missing a field";
  }
  std::unreachable();
}

std::string PayloadError::debug() const {
  // Indexed by `kind`, so the names must stay in the order of the enum's values.
  constexpr std::string_view names[] = {"JwtSigner", "HttpSessionHeaderError", "MissingField"};
  return std::string(names[kind]) + (signer_error ? "(" + signer_error->debug() + ")" : "");
}

static std::string claims_of(std::string_view session_token, std::string_view user_token) {
  return json::write(WrittenClaims{std::string(session_token), std::string(user_token), "1"});
}

Result<std::string, PayloadError> HttpUserSessionManager::encode_session_payload(std::string_view session_token,
                                                                                 std::string_view user_token) const {
  auto encoded = signer_.sign(claims_of(session_token, user_token));
  if (encoded) return *std::move(encoded);
  log_warn("Failed to encode session payload: {}", encoded.error().display());
  return fail(from_signer(encoded.error()));
}

// Signs the same claims as `encode_session_payload`, but wraps them in a cookie whose domain
// depends on the request's host.
Result<http::Cookie, PayloadError> HttpUserSessionManager::create_cookie(std::string_view session_token,
                                                                         std::string_view user_token,
                                                                         const http::Request& request) const {
  auto encoded = signer_.sign(claims_of(session_token, user_token));
  if (encoded) return settings_.permanent_cookie(std::string(cookie_name), *std::move(encoded), request.headers);
  log_warn("Failed to encode session cookie payload: {}", encoded.error().display());
  return fail(from_signer(encoded.error()));
}

http::Cookie HttpUserSessionManager::delete_cookie(const http::Request& request) const {
  // Browsers replace a cookie only if name, domain and path agree, so the removal is built just
  // like the cookie itself, and needs a request to a host of the same site.
  auto cookie = settings_.permanent_cookie(std::string(cookie_name), "", request.headers);
  cookie.make_removal();
  return cookie;
}

Result<HttpUserSessionPayload, PayloadError> HttpUserSessionManager::decode(std::string_view signed_session) const {
  // The lambda gathers all failures in one result, so that they are logged in a single place
  // below. Claims that aren't readable JSON are reported as a missing field too.
  auto decoded = [&] -> Result<HttpUserSessionPayload, PayloadError> {
    auto claims = signer_.verify(signed_session);
    if (!claims) return fail(from_signer(claims.error()));
    auto read = json::read<ReadClaims>(*claims);
    if (!read || !read->session_token) return fail(PayloadError{PayloadError::MissingField});
    return HttpUserSessionPayload{*std::move(read->session_token), std::move(read->user_token)};
  }();
  if (!decoded) log_warn("Session cookie decode error: {}", decoded.error().display());
  return decoded;
}

Result<std::optional<HttpUserSessionPayload>, PayloadError> HttpUserSessionManager::decode_session_payload_from_request(
    const http::Request& request) const {
  auto signed_session = TRY(signed_session_of(request, signer_));
  // Distinguishes a visitor without a session from one whose session is invalid, which `decode`
  // reports as an error.
  if (!signed_session) return std::nullopt;
  return TRY(decode(*signed_session));
}

Result<std::optional<std::string>, PayloadError> HttpUserSessionManager::check_and_return_session_token_decodes(
    const http::Request& request) const {
  auto signed_session = TRY(signed_session_of(request, signer_));
  // Only a failure matters here, and the decoded tokens are dropped. The caller gets the signed
  // text as it was sent, not the session token inside it.
  if (signed_session) TRY(decode(*signed_session));
  return signed_session;
}
