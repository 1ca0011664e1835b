#pragma once
// Writes and reads the "session" cookie, a signed text that names the caller's session. The signature only proves that
// this server wrote it. Ask the database whether the session is still valid.
#include <optional>
#include <string>
#include <string_view>

#include "lib/http_server/http_server.h"
#include "lib/session_cookies/cookie_settings.h"
#include "lib/session_cookies/jwt_signer.h"

struct HttpUserSessionPayload {
  std::string session_token;
  std::optional<std::string> user_token;
};

struct HttpUserSessionPayloadError {
  enum Kind : uint8_t { JwtSigner, HttpSessionHeaderError, MissingField } kind;
  std::optional<JwtSignerError> signer_error = {};  // set for JwtSigner
  std::string display() const;
  std::string debug() const;
};

class HttpUserSessionManager {
 public:
  HttpUserSessionManager(JwtSigner signer, CookieSettings settings)
      : signer_(std::move(signer)), settings_(std::move(settings)) {}

  Result<std::string, HttpUserSessionPayloadError> encode_session_payload(std::string_view session_token,
                                                                          std::string_view user_token) const;
  Result<http::Cookie, HttpUserSessionPayloadError> create_cookie(std::string_view session_token,
                                                                  std::string_view user_token,
                                                                  const http::Request& request) const;
  // Returns a cookie that makes the browser delete the session cookie.
  http::Cookie delete_cookie(const http::Request& request) const;

  // Reads the cookie, or the header "session" if the request has no such cookie. Returns nullopt if it has neither.
  Result<std::optional<HttpUserSessionPayload>, HttpUserSessionPayloadError> decode_session_payload_from_request(
      const http::Request& request) const;
  // Checks the same, but returns the signed text unchanged.
  Result<std::optional<std::string>, HttpUserSessionPayloadError> check_and_return_session_token_decodes(
      const http::Request& request) const;

 private:
  Result<HttpUserSessionPayload, HttpUserSessionPayloadError> decode(std::string_view signed_session) const;
  JwtSigner signer_;
  CookieSettings settings_;
};
