/*
 * Runs the key queries against a test database and follows eight keys of two owners through
 * creation, revocation, editing and listing. The steps build on each other: the revocation has to
 * precede the edit it blocks, and both precede the listing that shows their effect.
 */
#include "schema/database/mysql_queries/queries/api_keys/api_keys.h"

#include <gmock/gmock.h>

#include "tests/testing/test_database.h"

namespace mysql_queries {
namespace {

using testing::SizeIs;

TEST(ApiKeys, AreKeptAsDigestsAndListedNewestFirst) {
  TestDatabase db;
  auto add = [&](int number, const char* owner) {
    must(insert_api_key(db, {.token = ApiKeyToken(fmt::format("api_key_{}", number)),
                             .api_key = fmt::format("{}_and_forty_characters_in_all_______xyz", number),
                             .name = "name",
                             .maybe_description = "",
                             .owner_user_token = UserToken(owner),
                             .ip_address = "10.0.0.1"}));
  };
  // Another owner's key comes first, so a listing that ignored the owner would return three rows
  // below, not two.
  add(8, "user_ben");
  for (int number = 1; number <= 7; ++number) add(number, "user_ann");
  EXPECT_EQ(must(Transactor(db).fetch_one<int>(
                "SELECT COUNT(*) FROM api_keys WHERE api_key = SHA2('3_and_forty_characters_in_all_______xyz', 256)")),
            1);

  must(delete_api_key(db, ApiKeyToken("api_key_2")));
  must(update_api_key(db, ApiKeyToken("api_key_2"), "too late", "10.0.0.2"));
  must(update_api_key(db, ApiKeyToken("api_key_1"), std::nullopt, "10.0.0.2"));
  // Newest first, keys 7 to 3 fill the skipped five, which leaves key 2 and then key 1.
  auto oldest = must(list_api_keys_for_user(db, UserToken("user_ann"), 5, 5));
  ASSERT_THAT(oldest, SizeIs(2));
  EXPECT_EQ(oldest[0].token.text, "api_key_2");
  // Still the description from creation, because the edit came after the revocation.
  EXPECT_EQ(oldest[0].maybe_description, "");
  EXPECT_TRUE(oldest[0].maybe_deleted_at);
  EXPECT_EQ(oldest[1].api_key_prefix, "1_and_forty_characte");
  EXPECT_EQ(oldest[1].maybe_description, std::nullopt);
  EXPECT_EQ(oldest[1].ip_address_creation, "10.0.0.1");
  EXPECT_EQ(oldest[1].ip_address_update, "10.0.0.2");
  EXPECT_EQ(must(get_api_key_by_token(db, UserToken("user_ben"), ApiKeyToken("api_key_8")))->api_key_prefix,
            "8_and_forty_characte");
  EXPECT_FALSE(must(get_api_key_by_token(db, UserToken("user_ann"), ApiKeyToken("api_key_8"))));
}

}  // namespace
}  // namespace mysql_queries
