/*
 * Turns row ids into JSON, encrypts the JSON and encodes the result as text, and reads such text
 * back. SortKeyCrypto and OpaqueCursorEncoderV2 share this path through CursorCipher and differ in
 * the JSON, which holds either just an id or an id with a name. Reading checks one layer after
 * another: Base64, decryption, UTF-8, JSON and, where one is expected, the name. The first failure
 * decides the error.
 */
#include "lib/opaque_cursors/opaque_cursors.h"

#include <openssl/evp.h>
#include <openssl/sha.h>

#include "lib/encoding/base64.h"
#include "lib/json/json.h"
#include "lib/text/utf8.h"

using CursorError = OpaqueCursorErrorV2;

std::string CursorError::display() const {
  switch (kind) {
    case JsonError: return "the cursor's JSON is invalid";
    case DecryptionError: return "the cursor can't be decrypted";
    case Base64Error: return "the cursor is not URL-safe Base64";
    case Utf8Error: return "the cursor's text is not UTF-8";
    case NameNotPresent: return "the cursor has no name";
    case NameMismatch: return fmt::format("the cursor is named {}, not {}", quoted_text(actual), quoted_text(expected));
  }
  std::unreachable();
}

std::string CursorError::debug() const {
  // Indexed by kind, so the order must stay that of the enum.
  constexpr std::string_view names[] = {"JsonError", "DecryptionError", "Base64Error",
                                        "Utf8Error", "NameNotPresent",  "NameMismatch"};
  if (kind != NameMismatch) return std::string(names[kind]);
  return fmt::format("NameMismatch {{ expected: {}, actual: {} }}", quoted_text(expected), quoted_text(actual));
}

// The digest has 32 bytes whatever the secret's length, which is exactly what key_ holds and
// AES-256 needs.
CursorCipher::CursorCipher(std::string_view secret) {
  SHA256(reinterpret_cast<const unsigned char*>(secret.data()), secret.size(), key_.data());
}

static std::optional<std::string> aes_256_cbc(const unsigned char* key, std::string_view input, bool encrypt) {
  constexpr unsigned char zero_vector[16] = {};
  std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
  // Padding adds 1 to 16 bytes when encrypting: 15 bytes become 16, but 16 become 32.
  std::string output(input.size() + 16, '\0');
  auto out = reinterpret_cast<unsigned char*>(output.data());
  int written = 0, rest = 0;
  // When decrypting, the final step fails if the input isn't a whole number of blocks or if the
  // padding is malformed, as it mostly is after decryption with another key.
  bool done = EVP_CipherInit_ex(context.get(), EVP_aes_256_cbc(), nullptr, key, zero_vector, encrypt) &&
              EVP_CipherUpdate(context.get(), out, &written, reinterpret_cast<const unsigned char*>(input.data()),
                               static_cast<int>(input.size())) &&
              EVP_CipherFinal_ex(context.get(), out + written, &rest);
  if (!done) return std::nullopt;
  output.resize(written + rest);
  return output;
}

Result<std::string, CursorError> CursorCipher::encrypt(std::string_view text) const {
  auto bytes = aes_256_cbc(key_.data(), text, true);
  if (!bytes) return fail(CursorError{CursorError::DecryptionError});
  return base64url_encode(*bytes);
}

Result<std::string, CursorError> CursorCipher::decrypt(std::string_view cursor) const {
  auto bytes = base64url_decode(cursor);
  if (!bytes) return fail(CursorError{CursorError::Base64Error});
  auto text = aes_256_cbc(key_.data(), *bytes, false);
  if (!text) return fail(CursorError{CursorError::DecryptionError});
  if (!is_utf8(*text)) return fail(CursorError{CursorError::Utf8Error});
  return *std::move(text);
}

// The member's name is the key in the JSON, as in {"column_id":123}, so renaming it would make
// existing cursors unreadable.
struct SortId {
  uint64_t column_id;
};

Result<std::string> SortKeyCrypto::encrypt_id(uint64_t id) const {
  return TRY(cipher_.encrypt(json::write(SortId{id})));
}

Result<uint64_t> SortKeyCrypto::decrypt_id(std::string_view cursor) const {
  return TRY(json::read<SortId>(TRY(cipher_.decrypt(cursor)))).column_id;
}

Result<std::string, CursorError> OpaqueCursorEncoderV2::encode_last_id_cursor(std::string_view name,
                                                                              uint64_t last_id) const {
  return cipher_.encrypt(json::write(OpaqueCursorV2{std::string(name), last_id}));
}

Result<OpaqueCursorV2, CursorError> OpaqueCursorEncoderV2::decode_cursor_expecting_name(std::string_view expected_name,
                                                                                        std::string_view text) const {
  auto cursor = json::read<OpaqueCursorV2>(TRY(cipher_.decrypt(text)));
  if (!cursor) return fail(CursorError{CursorError::JsonError});
  // A cursor from SortKeyCrypto with the same secret gets past decryption and JSON, but is
  // rejected here.
  if (!cursor->name) return fail(CursorError{CursorError::NameNotPresent});
  if (*cursor->name != expected_name)
    return fail(CursorError{CursorError::NameMismatch, std::string(expected_name), *cursor->name});
  // The last_id can still be absent, as in {"n":"folders"}, so callers must check it.
  return *std::move(cursor);
}
