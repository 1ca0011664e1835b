/*
 * Wraps OpenSSL's one-shot functions for Ed25519, which take the whole message at once. Each call
 * makes its own digest context, so the only state kept between calls is the key of a pair.
 */
#include "lib/signatures/ed25519.h"

#include <openssl/evp.h>

static const unsigned char* bytes_of(std::string_view text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}

static auto new_digest() {
  return std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)>(EVP_MD_CTX_new(), EVP_MD_CTX_free);
}

bool is_ed25519_signature(std::string_view signature, std::string_view message, std::string_view public_key) {
  // OpenSSL returns null if the key doesn't have 32 bytes. The check of `key` below then ends the
  // verification with false.
  std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
      EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, bytes_of(public_key), public_key.size()), EVP_PKEY_free);
  auto digest = new_digest();
  // No digest is named, because Ed25519 does its own hashing and OpenSSL requires null here. Only
  // 1 means success: errors can be 0 or negative, and a negative number would count as true.
  return key && EVP_DigestVerifyInit(digest.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
         EVP_DigestVerify(digest.get(), bytes_of(signature), signature.size(), bytes_of(message), message.size()) == 1;
}

// The header knows the key only as void, so it needs no OpenSSL header. The deleter restores the
// type. Copies of a pair share one key, which is freed with the last of them.
Ed25519KeyPair::Ed25519KeyPair()
    : key_(EVP_PKEY_Q_keygen(nullptr, nullptr, "ED25519"),
           [](void* key) { EVP_PKEY_free(static_cast<EVP_PKEY*>(key)); }) {}

std::string Ed25519KeyPair::public_key() const {
  unsigned char bytes[32];
  size_t size = sizeof bytes;
  EVP_PKEY_get_raw_public_key(static_cast<EVP_PKEY*>(key_.get()), bytes, &size);
  return std::string(reinterpret_cast<const char*>(bytes), size);
}

std::string Ed25519KeyPair::sign(std::string_view message) const {
  unsigned char signature[64];
  // Tells OpenSSL the size of the buffer, and then holds the number of bytes written.
  size_t size = sizeof signature;
  auto digest = new_digest();
  EVP_DigestSignInit(digest.get(), nullptr, nullptr, nullptr, static_cast<EVP_PKEY*>(key_.get()));
  EVP_DigestSign(digest.get(), signature, &size, bytes_of(message), message.size());
  return std::string(reinterpret_cast<const char*>(signature), size);
}
