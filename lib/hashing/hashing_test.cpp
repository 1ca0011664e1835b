#include "lib/hashing/hashing.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>

TEST(Hashing, KnownDigests) {
  EXPECT_EQ(sha256_hash_bytes("abc"), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
  EXPECT_EQ(sha256_hash_bytes(std::string(1'000'000, 'a')),  // large enough to be hashed off the event loop
            "cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0");
  EXPECT_EQ(sha1_hash_bytes_as_crockford("abc"), "n6ckwdj70t0pnehy4nrqgm62djed1p4x");
  for (auto address : {"MyEmailAddress@example.com ", "myemailaddress@example.com", "\tMYEMAILADDRESS@EXAMPLE.COM\n"})
    EXPECT_EQ(email_to_gravatar_hash(address), "0bc83cb571cd1c50ba6f3e8a78ef1346");
}

TEST(Hashing, FilesHashLikeTheirBytes) {
  std::string path = testing::TempDir() + "hashing_test_file", bytes(700'000, '\0');
  std::ofstream(path, std::ios::binary) << bytes;
  EXPECT_EQ(sha256_hash_file(path).value(), sha256_hash_bytes(bytes));
  std::remove(path.c_str());
  EXPECT_FALSE(sha256_hash_file(path));
  EXPECT_FALSE(sha256_hash_file(testing::TempDir()));  // a folder opens, but can't be read
}
