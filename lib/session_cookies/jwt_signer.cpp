/*
 * Makes and checks tokens of the form header.claims.signature, where the signature covers
 * everything before the last dot. Signing and verifying compute it with the same private method,
 * and verifying compares the two as text. The header and the claims of a token are looked at only
 * after its signature has matched.
 */
#include "lib/session_cookies/jwt_signer.h"

#include <openssl/crypto.h>

#include "lib/encoding/base64.h"
#include "lib/hashing/hashing.h"

// {"alg":"HS256"}. No other header is ever accepted, so a token can't choose how it is checked.
static constexpr std::string_view header = "eyJhbGciOiJIUzI1NiJ9";

std::string JwtSignerError::display() const {
  switch (kind) {
    case JwtVerifyError: return "the signature is invalid";
    case JwtSignError: return "the text could not be signed";
    case JwtInvalidKeyLength: return "the signing secret is empty";
  }
  std::unreachable();
}

std::string JwtSignerError::debug() const {
  // Indexed by the kind, so the names must stay in the order of the enum.
  constexpr std::string_view names[] = {"JwtVerifyError", "JwtSignError", "JwtInvalidKeyLength"};
  return std::string(names[kind]);
}

Result<JwtSigner, JwtSignerError> JwtSigner::from_secret(std::string secret) {
  if (secret.empty()) return fail(JwtSignerError{JwtSignerError::JwtInvalidKeyLength});
  return JwtSigner(std::move(secret));
}

Result<std::string, JwtSignerError> JwtSigner::signature_of(std::string_view text) const {
  auto digest = hmac_sha256(secret_, text);
  // Otherwise, an empty signature would be valid.
  if (digest.empty()) return fail(JwtSignerError{JwtSignerError::JwtSignError});
  return base64url_encode(digest);
}

Result<std::string, JwtSignerError> JwtSigner::sign(std::string_view claims_json) const {
  auto text = fmt::format("{}.{}", header, base64url_encode(claims_json));
  auto signature = TRY(signature_of(text));
  return text + "." + signature;
}

Result<std::string, JwtSignerError> JwtSigner::verify(std::string_view token) const {
  auto invalid = fail(JwtSignerError{JwtSignerError::JwtVerifyError});
  auto last_dot = token.rfind('.');
  if (last_dot == token.npos) return invalid;
  auto text = token.substr(0, last_dot), signature = token.substr(last_dot + 1);
  // A failure to compute the HMAC is passed on as JwtSignError, so it stays distinct from a bad
  // token.
  auto expected = TRY(signature_of(text));
  // The sizes must be compared first, because CRYPTO_memcmp reads the same number of bytes from
  // both. Its time doesn't depend on where they differ, so it reveals nothing about the expected
  // signature.
  if (signature.size() != expected.size() || CRYPTO_memcmp(signature.data(), expected.data(), expected.size()) != 0)
    return invalid;
  // The dot is checked too, because a longer header could begin with the same letters.
  if (!text.starts_with(header) || text.substr(header.size(), 1) != ".") return invalid;
  auto claims = base64url_decode(text.substr(header.size() + 1));
  if (!claims) return invalid;
  return *std::move(claims);
}
