/*
 * Checks that cursors can be read back, keep their exact form, and are refused if they are
 * damaged, come from another secret or belong to another list. The fixed text and lengths reveal a
 * change of format, which would make existing cursors unreadable.
 */
#include "lib/opaque_cursors/opaque_cursors.h"

#include <gtest/gtest.h>

// Both use the same secret, so that the missing name, not the key, has to tell their cursors
// apart.
static const SortKeyCrypto sort_keys("secret");
static const OpaqueCursorEncoderV2 cursors("secret");

TEST(SortKeyCrypto, WritesTheSameTextForTheSameIdAndReadsItBack) {
  // The JSON for 7 has 15 bytes, padded to 16, which makes 22 characters. For 10 it has 16 bytes,
  // so padding adds a whole block: 32 bytes, 43 characters.
  const std::pair<uint64_t, size_t> lengths[] = {{7, 22}, {10, 43}, {99'999'999'999'999'999, 43}, {UINT64_MAX, 64}};
  for (auto [id, length] : lengths) {
    auto cursor = sort_keys.encrypt_id(id);
    ASSERT_TRUE(cursor);
    EXPECT_EQ(cursor->size(), length);
    EXPECT_EQ(*cursor, *sort_keys.encrypt_id(id));
    EXPECT_EQ(*sort_keys.decrypt_id(*cursor), id);
    // Cursors must also be readable with the trailing = signs of padded Base64.
    EXPECT_EQ(*sort_keys.decrypt_id(*cursor + std::string((4 - length % 4) % 4, '=')), id);
  }
}

TEST(SortKeyCrypto, IsAes256CbcWithTheSecretsDigestAsKey) {
  // printf '{"column_id":123}' | openssl enc -aes-256-cbc -K "$(printf secret | sha256sum | cut -c-64)" -iv 0
  EXPECT_EQ(*sort_keys.encrypt_id(123), "n4CjiUNwL6zEM61mJxvLCxpxMCPqO6MUSjzx5mKiYnU");
}

TEST(SortKeyCrypto, RejectsCursorsThatItDidNotWrite) {
  auto good = *sort_keys.encrypt_id(123);
  // The last three decrypt properly, but lack the id, aren't UTF-8 or repeat a key.
  for (const std::string& cursor :
       {std::string(), std::string("+") + good.substr(1), "/" + good.substr(1), good.substr(1), good.substr(0, 22),
        good + good, *SortKeyCrypto("other").encrypt_id(123), *CursorCipher("secret").encrypt("{}"),
        *CursorCipher("secret").encrypt("\xff"), *CursorCipher("secret").encrypt(R"({"column_id":1,"column_id":1})")})
    EXPECT_FALSE(sort_keys.decrypt_id(cursor)) << cursor;
}

TEST(OpaqueCursorEncoderV2, ReadsOnlyCursorsOfTheExpectedName) {
  auto cursor = *cursors.encode_last_id_cursor("tags", 123);
  EXPECT_EQ(*CursorCipher("secret").decrypt(cursor), R"({"n":"tags","l":123})");
  auto read = cursors.decode_cursor_expecting_name("tags", cursor);
  ASSERT_TRUE(read);
  EXPECT_EQ(*read->last_id, 123);

  auto error_of = [](std::string_view cursor) {
    auto read = cursors.decode_cursor_expecting_name("folders", cursor);
    return read ? "read" : read.error().debug();
  };
  CursorCipher cipher("secret");
  EXPECT_EQ(error_of(cursor), R"(NameMismatch { expected: "folders", actual: "tags" })");
  EXPECT_EQ(error_of(*sort_keys.encrypt_id(123)), "NameNotPresent");
  EXPECT_EQ(error_of(*cipher.encrypt(R"({"n":5})")), "JsonError");
  EXPECT_EQ(error_of(*cipher.encrypt("\xff")), "Utf8Error");
  // Without its first 4 characters, the cursor decodes to 29 bytes instead of 32, which isn't a
  // whole number of blocks.
  EXPECT_EQ(error_of(cursor.substr(4)), "DecryptionError");
  EXPECT_EQ(error_of("a+b/"), "Base64Error");
  EXPECT_EQ(error_of(*cipher.encrypt(R"({"n":"folders"})")), "read");
}
