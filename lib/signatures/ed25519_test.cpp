/*
 * Checks signatures against a published example and against fresh key pairs, and checks the hex
 * reader that the example depends on.
 */
#include "lib/signatures/ed25519.h"

#include <gtest/gtest.h>

#include "lib/text/hex.h"

TEST(Ed25519, VerifiesKnownSignatures) {
  // The second example of RFC 8032.
  auto key = *from_hex("3d4017c3e843895a92b70aa74d1b7ebc9c982ccf2ec4968cc0cd55f12af4660c");
  auto signature = *from_hex(
      "92a009a9f0d4cab8720e820b5f642540a2b27b5416503f8fb3762223ebdb69da"
      "085ac1e43e15996e458f3613d0f11d8c387b2eaeb4302aeeb00d291612bb0c00");
  EXPECT_TRUE(is_ed25519_signature(signature, "\x72", key));
  // The message differs in a single bit, 0x72 against 0x73.
  EXPECT_FALSE(is_ed25519_signature(signature, "\x73", key));
  // Inputs of a wrong length have to give false, not an error or a read past the end: here 63
  // bytes of signature, then 31 bytes of key, then nothing at all.
  EXPECT_FALSE(is_ed25519_signature(signature.substr(1), "\x72", key));
  EXPECT_FALSE(is_ed25519_signature(signature, "\x72", key.substr(1)));
  EXPECT_FALSE(is_ed25519_signature("", "", ""));
}

TEST(Ed25519, SignsOnlyWithItsOwnKey) {
  Ed25519KeyPair ann, ben;
  EXPECT_TRUE(is_ed25519_signature(ann.sign("text"), "text", ann.public_key()));
  EXPECT_FALSE(is_ed25519_signature(ann.sign("text"), "text", ben.public_key()));
}

TEST(Hex, ReadsPairsOfDigitsOnly) {
  // The length is given because the first byte is zero, which would otherwise end the string.
  EXPECT_EQ(from_hex("00fFa1"), std::string("\0\xff\xa1", 3));
  EXPECT_EQ(from_hex(""), "");
  // Number parsers often accept signs, blanks and "0x", but here each character has to be a digit.
  for (auto text : {"0", "0g", "+1", " 1", "0x"}) EXPECT_EQ(from_hex(text), std::nullopt) << text;
}
