#pragma once
// Lists go on after a row id that the client carries as an opaque text. The texts only hide the ids: they are
// enciphered, not signed, and the same id always gives the same text. Another secret makes all of them unreadable.
#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "lib/reflect/type.h"
#include "lib/result/result.h"

struct OpaqueCursorErrorV2 {
  enum Kind : uint8_t { JsonError, DecryptionError, Base64Error, Utf8Error, NameNotPresent, NameMismatch } kind;
  std::string expected = {}, actual = {};  // the names of a mismatch
  std::string display() const;
  std::string debug() const;
};

// AES-256-CBC with the secret's SHA-256 as key and a zero vector, then URL-safe Base64.
class CursorCipher {
 public:
  explicit CursorCipher(std::string_view secret);
  Result<std::string, OpaqueCursorErrorV2> encrypt(std::string_view text) const;
  Result<std::string, OpaqueCursorErrorV2> decrypt(std::string_view cursor) const;

 private:
  std::array<unsigned char, 32> key_;
};

// A row id alone.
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

// A row id with the name of its list, so that one list's cursor is refused by another.
class OpaqueCursorEncoderV2 {
 public:
  explicit OpaqueCursorEncoderV2(std::string_view secret) : cipher_(secret) {}
  Result<std::string, OpaqueCursorErrorV2> encode_last_id_cursor(std::string_view name, uint64_t last_id) const;
  Result<OpaqueCursorV2, OpaqueCursorErrorV2> decode_cursor_expecting_name(std::string_view expected_name,
                                                                           std::string_view cursor) const;

 private:
  CursorCipher cipher_;
};
