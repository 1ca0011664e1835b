#include "tests/testing/token_signer.h"

#include <fmt/format.h>
#include <openssl/bn.h>
#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/rsa.h>

#include "lib/encoding/base64.h"

TokenSigner::TokenSigner(std::string key_id) : key_id_(std::move(key_id)), key_(EVP_RSA_gen(2048), EVP_PKEY_free) {}

static std::string number_of(const EVP_PKEY* key, const char* name) {
  BIGNUM* number = nullptr;
  EVP_PKEY_get_bn_param(key, name, &number);
  std::string bytes(BN_num_bytes(number), '\0');
  BN_bn2bin(number, reinterpret_cast<unsigned char*>(bytes.data()));
  BN_free(number);
  return base64url_encode(bytes);
}

std::string TokenSigner::json_web_key() const {
  return fmt::format(R"({{"kid":"{}","kty":"RSA","alg":"RS256","use":"sig","n":"{}","e":"{}"}})", key_id_,
                     number_of(key_.get(), OSSL_PKEY_PARAM_RSA_N), number_of(key_.get(), OSSL_PKEY_PARAM_RSA_E));
}

std::string TokenSigner::sign(std::string_view claims) const {
  return sign(claims, fmt::format(R"({{"alg":"RS256","typ":"JWT","kid":"{}"}})", key_id_));
}

std::string TokenSigner::sign(std::string_view claims, std::string_view header) const {
  auto text = base64url_encode(header) + "." + base64url_encode(claims);
  std::string signature(256, '\0');
  size_t size = signature.size();
  std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
  EVP_DigestSignInit(context.get(), nullptr, EVP_sha256(), nullptr, key_.get());
  EVP_DigestSign(context.get(), reinterpret_cast<unsigned char*>(signature.data()), &size,
                 reinterpret_cast<const unsigned char*>(text.data()), text.size());
  return text + "." + base64url_encode(signature);
}
