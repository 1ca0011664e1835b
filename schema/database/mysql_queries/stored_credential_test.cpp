/*
 * Compares the result for "abc" with the published SHA-256 digest of that text.
 */
#include "schema/database/mysql_queries/stored_credential.h"

#include <gtest/gtest.h>

TEST(StoredCredential, IsTheSha256DigestInHex) {
  EXPECT_EQ(mysql_queries::stored_credential("abc"),
            "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
}
