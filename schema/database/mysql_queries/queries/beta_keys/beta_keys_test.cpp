/*
 * Runs the beta key queries together on a test database with the users mod, ann and ben. The
 * fixture's helpers add a batch, redeem a key and list key values, so that the tests can compare
 * short lists of names.
 */
#include "schema/database/mysql_queries/queries/beta_keys/beta_keys.h"

#include <gmock/gmock.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The tests rely on make_user giving its users these tokens, along with display names like "Ms
// ben" and hashes like "hash_ben".
const UserToken mod("user_mod"), ann("user_ann"), ben("user_ben");

class BetaKeysTest : public testing::Test {
 protected:
  BetaKeysTest() {
    for (auto name : {"mod", "ann", "ben"}) make_user(db, {.username = name});
  }
  void add(std::vector<std::string> values, std::optional<UserToken> referrer = {}, UserToken creator = mod) {
    must(insert_batch_of_beta_keys(db, {.creator_user_token = creator,
                                        .maybe_referrer_user_token = referrer,
                                        .maybe_notes = "note",
                                        .key_values = std::move(values)}));
  }
  // Each call has a transaction of its own, so a later attempt meets what an earlier one stored.
  bool redeem(std::string_view key, const UserToken& user) {
    return must(db.pool().transaction([&](auto& transaction) { return redeem_beta_key(transaction, key, user); }));
  }
  std::vector<std::string> keys(BetaKeyListOptions options) {
    std::vector<std::string> keys;
    for (const auto& key : must(list_beta_keys(db, options)).beta_keys) keys.push_back(key.key_value);
    return keys;
  }
  TestDatabase db;
};

TEST_F(BetaKeysTest, BatchIsStoredWholeOrNotAtAll) {
  add({"a", "b"});
  // An empty batch is accepted and adds nothing.
  add({});
  // The value b is already stored, so the batch fails, and c must then be missing from the list.
  EXPECT_FALSE(insert_batch_of_beta_keys(db, {.creator_user_token = mod, .key_values = {"c", "b"}}));
  EXPECT_THAT(keys({.page_size = 10}), ElementsAre("b", "a"));
}

TEST_F(BetaKeysTest, KeyHasOneRedeemer) {
  add({"a", "b"}, ann);
  // Key values are case-sensitive, so "A" doesn't redeem "a".
  EXPECT_FALSE(redeem("A", ben));
  EXPECT_TRUE(redeem("a", ben));
  EXPECT_FALSE(redeem("a", ann));
  EXPECT_FALSE(redeem("none", ann));

  auto key = must(get_beta_key_by_value(db, "a"));
  ASSERT_TRUE(key);
  EXPECT_EQ(key->product, BetaKeyProduct::Studio);
  EXPECT_EQ(key->maybe_referrer_username, "ann");
  EXPECT_EQ(key->maybe_redeemer_user_token, ben);
  EXPECT_EQ(key->maybe_redeemer_display_name, "Ms ben");
  EXPECT_EQ(key->maybe_redeemer_gravatar_hash, "hash_ben");
  EXPECT_TRUE(key->maybe_redeemed_at);
  EXPECT_FALSE(must(get_beta_key_by_value(db, "b"))->maybe_redeemer_username);
  EXPECT_FALSE(must(get_beta_key_by_value(db, "c")));
}

TEST_F(BetaKeysTest, ListIsFilteredAndPaged) {
  add({"1", "2", "3"}, ann);
  add({"4", "5"});
  // This creator has no users row, so the key is missing from the lists below, even those filtered
  // by referrer ann, and from the page count.
  add({"hidden"}, ann, UserToken("user_gone"));
  redeem("2", ben);
  redeem("5", ben);
  using enum BetaKeyListFilter;
  EXPECT_THAT(keys({.page_size = 10}), ElementsAre("5", "4", "3", "2", "1"));
  EXPECT_THAT(keys({.filter = Redeemed, .sort_ascending = true, .page_size = 10}), ElementsAre("2", "5"));
  EXPECT_THAT(keys({.filter = Unredeemed, .page_size = 10}), ElementsAre("4", "3", "1"));
  EXPECT_THAT(keys({.maybe_referrer_user_token = ann, .filter = Redeemed, .page_size = 10}), ElementsAre("2"));
  // The keys referred by ann run 3, 2, 1 from the newest; with two per page, the second page holds
  // only the last.
  EXPECT_THAT(keys({.maybe_referrer_user_token = ann, .page_size = 2, .page_index = 1}), ElementsAre("1"));
  // The offset would be 2^80, which is 0 when cut to 64 bits, so plain multiplication would return
  // the first page here.
  EXPECT_THAT(keys({.page_size = 1ull << 40, .page_index = 1ull << 40}), IsEmpty());
  EXPECT_EQ(must(list_beta_keys(db, {.page_size = 2})).total_page_count, 2);  // of five keys
  EXPECT_FALSE(list_beta_keys(db, {.page_size = 0}));
}

TEST_F(BetaKeysTest, ListShowsCreatorReferrerAndRedeemer) {
  // This referrer has no users row: the key is still listed, with the referrer's token but no
  // username.
  add({"a"}, UserToken("user_gone"));
  redeem("a", ben);
  auto token = must(list_beta_keys(db, {.page_size = 1})).beta_keys.at(0).token;
  must(set_beta_key_is_distributed(db, token, true));
  must(set_beta_key_notes(db, token, "new note"));
  // An unknown token is no error and must leave the other key's notes alone.
  must(set_beta_key_notes(db, BetaKeyToken("none"), "x"));

  auto key = must(list_beta_keys(db, {.page_size = 1})).beta_keys.at(0);
  EXPECT_EQ(key.creator_user_token, mod);
  EXPECT_EQ(key.creator_username, "mod");
  EXPECT_EQ(key.creator_display_name, "Ms mod");
  EXPECT_EQ(key.creator_gravatar_hash, "hash_mod");
  EXPECT_EQ(key.maybe_referrer_user_token, UserToken("user_gone"));
  EXPECT_EQ(key.maybe_referrer_username, std::nullopt);
  EXPECT_EQ(key.maybe_redeemer_user_token, ben);
  EXPECT_EQ(key.maybe_redeemer_username, "ben");
  EXPECT_TRUE(key.is_distributed);
  EXPECT_EQ(key.maybe_notes, "new note");
}

}  // namespace
}  // namespace mysql_queries
