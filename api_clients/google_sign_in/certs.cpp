/*
 * Turns a JSON Web Key Set into OpenSSL public keys that are looked up by key id. The downloaded
 * text is parsed, filtered for RS256 signing keys, and each remaining modulus and exponent is
 * built into an RSA key. A failure at one of these steps ends the whole call, so the caller gets
 * either the complete map or an error.
 */
#include <openssl/core_names.h>
#include <openssl/evp.h>

#include <bit>

#include "api_clients/google_sign_in/google_sign_in.h"
#include "lib/encoding/base64.h"
#include "lib/http_client/http_client.h"

using enum GoogleSignInError::Kind;

namespace {

// No field is optional, so one key that lacks a field makes the whole set unreadable, even if the
// other keys are fine.
struct JsonKey {
  std::string kty, alg, use, kid, n, e;
};
struct JsonKeys {
  std::vector<JsonKey> keys;
};

}  // namespace

// Decodes a large number into the byte order of this machine, which OpenSSL expects.
static Result<std::string, GoogleSignInError> decode_number(const std::string& text) {
  auto bytes = base64url_decode(text);
  // Encoding the bytes again must give the same text, apart from padding, which the comparison
  // cuts off at the first "=".
  if (!bytes || base64url_encode(*bytes) != text.substr(0, text.find('=')))
    return fail(GoogleSignInError{JwkBase64DecodeFailed, text});
  if constexpr (std::endian::native == std::endian::little) std::ranges::reverse(*bytes);
  return *std::move(bytes);
}

static Result<std::shared_ptr<EVP_PKEY>, GoogleSignInError> public_key_of(const JsonKey& key) {
  constexpr int fewest_bits = 2048;  // required by RS256
  auto modulus = TRY(decode_number(key.n)), exponent = TRY(decode_number(key.e));
  auto parameter = [](const char* name, std::string& number) {
    return OSSL_PARAM_construct_BN(name, reinterpret_cast<unsigned char*>(number.data()), number.size());
  };
  // The parameters only point into modulus and exponent, so both strings must live until the key
  // is made.
  OSSL_PARAM parameters[] = {parameter(OSSL_PKEY_PARAM_RSA_N, modulus), parameter(OSSL_PKEY_PARAM_RSA_E, exponent),
                             OSSL_PARAM_construct_end()};
  std::unique_ptr<EVP_PKEY_CTX, decltype(&EVP_PKEY_CTX_free)> context(
      EVP_PKEY_CTX_new_from_name(nullptr, "RSA", nullptr), EVP_PKEY_CTX_free);
  EVP_PKEY* made = nullptr;
  EVP_PKEY_fromdata_init(context.get());
  EVP_PKEY_fromdata(context.get(), &made, EVP_PKEY_PUBLIC_KEY, parameters);
  // Takes ownership before the size check, so that a key that is too short is freed on the early
  // return.
  std::shared_ptr<EVP_PKEY> public_key(made, EVP_PKEY_free);
  if (!made || EVP_PKEY_get_bits(made) < fewest_bits)
    return fail(GoogleSignInError{JwkRsaKeyConstructionFailed, "not a valid RSA key of at least 2048 bits"});
  return public_key;
}

Result<GoogleSigningKeys, GoogleSignInError> jwk_to_public_key(std::string_view key_set) {
  auto set = json::read<JsonKeys>(key_set);
  if (!set) return fail(GoogleSignInError{JwkJsonParseFailed, set.error().display()});
  GoogleSigningKeys keys;
  // If two signing keys share an id, the later one wins.
  for (const auto& key : set->keys)
    if (key.use == "sig" && key.alg == "RS256") keys.insert_or_assign(key.kid, TRY(public_key_of(key)));
  if (keys.empty()) return fail(GoogleSignInError{JwkNoKeysFound});
  return keys;
}

Result<GoogleSigningKeys, GoogleSignInError> download_certs(const std::string& url) {
  auto response = http::fetch({.url = url, .exempt_from_rate_limit = true});
  if (!response) return fail(GoogleSignInError{CertDownloadHttpError, response.error().display()});
  if (!response->is_success()) return fail(GoogleSignInError{CertDownloadBadStatus, std::to_string(response->status)});
  return jwk_to_public_key(response->body);
}
