/*
 * Runs the character queries against a test database, from creation through renaming and deletion
 * to paged listing. The tests make their rows through the fixture's `create` and read them back
 * through the public functions. Plain SQL steps in where a state has to be forced or a hidden row
 * inspected, such as activating characters or reading a deleted one.
 */
#include "schema/database/mysql_queries/queries/characters/characters.h"

#include <gmock/gmock.h>

#include "tests/testing/test_database.h"

namespace mysql_queries {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

const UserToken ann("user_ann");

// The partner's id and name are derived from `name` but differ from it and from each other: "Mia"
// gives "partner_Mia" and "partners Mia". A query that mixed up these columns would therefore
// show.
class CharactersTest : public testing::Test {
 protected:
  CharacterToken create(std::string name = "Mia") {
    return must(create_pending_character(db, {.character_name = name,
                                              .maybe_description = "tall",
                                              .maybe_original_upload_media_token = MediaFileToken("m_upload"),
                                              .maybe_creator_user_token = ann,
                                              .creator_ip_address = "10.0.0.1",
                                              .vezero_character_id = "partner_" + name,
                                              .vezero_character_name = "partners " + name,
                                              .maybe_generic_inference_job_token = InferenceJobToken("jinf_1")}));
  }
  TestDatabase db;
};

TEST_F(CharactersTest, ArePendingAtFirst) {
  auto token = create();
  // Comparing the debug text of the whole record checks all its fields at once, including those
  // that must still be None. The token is formatted in because the test doesn't choose it.
  EXPECT_EQ(debug(must(get_character_by_token(db, token))),
            fmt::format("Some(CharacterRecord {{ token: {}, character_type: VezeroSeedance, is_active: false, "
                        "character_name: Some(\"Mia\"), maybe_description: Some(\"tall\"), "
                        "maybe_avatar_media_token: None, maybe_full_image_media_token: None, "
                        "maybe_original_upload_media_token: Some(MediaFileToken(\"m_upload\")), "
                        "maybe_creator_user_token: Some(UserToken(\"user_ann\")), "
                        "vezero_character_id: Some(\"partner_Mia\"), vezero_character_name: Some(\"partners Mia\"), "
                        "maybe_vezero_asset_id: None }})",
                        debug(token)));
  EXPECT_THAT(must(list_active_characters_for_user(db, ann, std::nullopt)).rows, IsEmpty());
  // A token without a row is left out of the result and causes no error, so two tokens give one
  // entry.
  auto for_prompts =
      must(batch_lookup_characters_by_token_for_prompting(db, {token, CharacterToken("character_none")}));
  ASSERT_THAT(for_prompts, SizeIs(1));
  EXPECT_FALSE(for_prompts[0].is_active);
  EXPECT_EQ(for_prompts[0].vezero_character_id, "partner_Mia");
  // MySQL rejects an empty `IN ()`, so an empty token list is a case of its own.
  EXPECT_THAT(must(batch_lookup_characters_by_token_for_prompting(db, {})), IsEmpty());
}

TEST_F(CharactersTest, DeletedOnesAreHiddenAndNotChanged) {
  // `other` is never deleted and shows at the end that deleting `token` left it alone.
  auto token = create(), other = create("Leo");
  // `changes_description` without a description clears the stored one, so "tall" becomes NULL.
  must(update_character_name_and_description(db, token, {.maybe_new_name = "Mio", .changes_description = true}));
  auto renamed = must(get_character_by_token(db, token));
  EXPECT_EQ(renamed->character_name, "Mio");
  EXPECT_EQ(renamed->vezero_character_name, "Mio");
  EXPECT_EQ(renamed->maybe_description, std::nullopt);

  must(delete_character(db, token));
  // A fixed time in the past makes a second deletion visible: if it wrote `deleted_at` again, the
  // current time would replace this one.
  must(Transactor(db).execute("UPDATE characters SET deleted_at = '2024-05-01 12:00:00' WHERE token = ?", token));
  must(delete_character(db, token));
  must(update_character_name_and_description(db, token, {.maybe_new_name = "Mia"}));
  // The lookup hides the row by now, so it is read directly. "Mio" proves that the later edit to
  // "Mia" was ignored, and the old time that the second deletion was.
  EXPECT_EQ(must(Transactor(db).fetch_one<std::string>(
                "SELECT CONCAT(character_name, ' ', deleted_at) FROM characters WHERE token = ?", token)),
            "Mio 2024-05-01 12:00:00");
  EXPECT_FALSE(must(get_character_by_token(db, token)));
  EXPECT_THAT(must(batch_lookup_characters_by_token_for_prompting(db, {token})), IsEmpty());
  EXPECT_EQ(debug(must(get_character_by_token_including_deleted(db, token))),
            fmt::format("Some(CharacterOwnershipRecord {{ token: {}, maybe_creator_user_token: "
                        "Some(UserToken(\"user_ann\")), is_active: false, is_deleted: true }})",
                        debug(token)));
  EXPECT_FALSE(must(get_character_by_token_including_deleted(db, other))->is_deleted);
  EXPECT_FALSE(must(get_character_by_token_including_deleted(db, CharacterToken("character_none"))));
}

TEST_F(CharactersTest, ActiveOnesAreListedFiftyPerPage) {
  // One more than a page holds, named "0" to "50" in the order of creation.
  for (int i = 0; i < 51; ++i) create(std::to_string(i));
  must(Transactor(db).execute("UPDATE characters SET is_active = TRUE"));
  must(delete_character(db, create("deleted")));
  // This active row names no creator. As the newest row it would take first place, ahead of "50",
  // if the list didn't filter by creator.
  db.insert("characters", {{"character_type", "vezero_seedance"}, {"is_active", true}});

  auto newest = must(list_active_characters_for_user(db, ann, std::nullopt));
  ASSERT_THAT(newest.rows, SizeIs(50));
  EXPECT_EQ(newest.rows[0].character.character_name, "50");
  // The cursor is the id of the last row returned. The first page holds "50" down to "1", so only
  // "0" is left below the cursor.
  EXPECT_EQ(newest.maybe_next_cursor, newest.rows[49].id);
  auto last = must(list_active_characters_for_user(db, ann, newest.maybe_next_cursor));
  ASSERT_THAT(last.rows, SizeIs(1));
  EXPECT_EQ(last.rows[0].character.character_name, "0");
  EXPECT_FALSE(last.maybe_next_cursor);
}

}  // namespace
}  // namespace mysql_queries
