#pragma once
// Cursors with which a client continues a list. They contain the row id after which the list goes on, encrypted so that
// clients don't see it. They are not signed, and the same id always results in the same text. If the secret changes,
// existing cursors become invalid.
#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "lib/reflect/type.h"
#include "lib/result/result.h"

struct OpaqueCursorErrorV2 {
  enum Kind : uint8_t { JsonError, DecryptionError, Base64Error, Utf8Error, NameNotPresent, NameMismatch } kind;
  std::string expected = {}, actual = {};  // the names in a NameMismatch
  std::string display() const;
  std::string debug() const;
};

// Encrypts with AES-256-CBC, with the SHA-256 of the secret as key and a zero vector, and then encodes as URL-safe
// Base64.
class CursorCipher {
 public:
  explicit CursorCipher(std::string_view secret);
  Result<std::string, OpaqueCursorErrorV2> encrypt(std::string_view text) const;
  Result<std::string, OpaqueCursorErrorV2> decrypt(std::string_view cursor) const;

 private:
  std::array<unsigned char, 32> key_;
};

// Encrypts only a row id.
class SortKeyCrypto {
 public:
  explicit SortKeyCrypto(std::string_view secret) : cipher_(secret) {}
  Result<std::string> encrypt_id(uint64_t id) const;
  Result<uint64_t> decrypt_id(std::string_view cursor) const;

 private:
  CursorCipher cipher_;
};

struct OpaqueCursorV2 {
  reflect::OmitEmpty<std::string> name;
  reflect::OmitEmpty<uint64_t> last_id;
  static constexpr reflect::Spelling spellings[] = {{"name", "n"}, {"last_id", "l"}};
};

// Encrypts a row id together with the name of its list, so that other lists reject the cursor.
class OpaqueCursorEncoderV2 {
 public:
  explicit OpaqueCursorEncoderV2(std::string_view secret) : cipher_(secret) {}
  Result<std::string, OpaqueCursorErrorV2> encode_last_id_cursor(std::string_view name, uint64_t last_id) const;
  Result<OpaqueCursorV2, OpaqueCursorErrorV2> decode_cursor_expecting_name(std::string_view expected_name,
                                                                           std::string_view cursor) const;

 private:
  CursorCipher cipher_;
};
