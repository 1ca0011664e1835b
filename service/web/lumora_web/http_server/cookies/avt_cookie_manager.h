#pragma once
// The "visitor" cookie. It contains a signed token that identifies a visitor who isn't logged in.
#include <optional>
#include <string>

#include "lib/http_server/http_server.h"
#include "lib/session_cookies/cookie_settings.h"
#include "lib/session_cookies/jwt_signer.h"
#include "schema/public/tokens/tokens.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

struct AvtCookiePayload {
  AnonymousVisitorTrackingToken avt_token;
  std::string cookie_version;
};

struct AvtCookiePayloadError {
  enum Kind : uint8_t { JwtSigner, MissingField, PayloadDecodeError } kind;
  std::optional<JwtSignerError> signer_error = {};  // set if the kind is JwtSigner
  std::string debug() const;
  operator CommonWebError() const;  // 400 for a forged cookie, otherwise 500
};

class AvtCookieManager {
 public:
  AvtCookieManager(JwtSigner signer, CookieSettings settings)
      : signer_(std::move(signer)), settings_(std::move(settings)) {}

  // Creates a cookie with a new token. It is valid on the whole web site to which the request's host belongs.
  Result<http::Cookie, AvtCookiePayloadError> make_new_cookie(const http::Request& request) const;
  Result<http::Cookie, AvtCookiePayloadError> make_new_cookie_with_apriori_token(
      const AnonymousVisitorTrackingToken& token, const http::Request& request) const;

  Result<std::optional<AvtCookiePayload>, AvtCookiePayloadError> decode_cookie_payload_from_request(
      const http::Request& request) const;
  // Returns nullopt if there is no cookie, or if it is invalid.
  std::optional<AnonymousVisitorTrackingToken> get_avt_token_from_request(const http::Request& request) const;

 private:
  Result<AvtCookiePayload, AvtCookiePayloadError> decode(std::string_view signed_text) const;
  JwtSigner signer_;
  CookieSettings settings_;
};
