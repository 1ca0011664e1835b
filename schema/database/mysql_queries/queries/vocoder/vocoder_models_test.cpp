/*
 * Fills a database with vocoders that differ in one flag or deletion date each, and checks which
 * of them the list and the lookup by token return. The `vocoder` helper supplies a private vocoder
 * of ann's unless told otherwise. Later counts build on the rows inserted before them, so an added
 * row changes the expected sizes.
 */
#include "schema/database/mysql_queries/queries/vocoder/vocoder_models.h"

#include <gtest/gtest.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

TEST(VocoderModels, ListLeavesOutDisabledAndDeletedVocoders) {
  TestDatabase db;
  auto ann = make_user(db, {.username = "ann", .columns = {{"is_banned", true}}});
  auto vocoder = [&](const char* token, Columns columns = {}) {
    db.insert("vocoder_models", with_defaults(std::move(columns), {{"token", token},
                                                                   {"vocoder_type", "hifigan-superres"},
                                                                   {"creator_user_token", ann},
                                                                   {"creator_set_visibility", "private"}}));
  };
  // The 2 checks that a nonzero flag reads as true.
  vocoder("VM:1", {{"is_staff_recommended", 2}, {"title", "A vocoder"}});
  vocoder("VM:public", {{"is_mod_disabled_from_public_use", true}});
  vocoder("VM:author", {{"is_mod_disabled_from_author_use", true}});
  vocoder("VM:user", {{"user_deleted_at", "2024-05-01 12:00:00"}});
  vocoder("VM:mod", {{"mod_deleted_at", "2024-05-01 12:00:00"}});
  vocoder("VM:orphan", {{"creator_user_token", "user_gone"}});

  auto list = must(list_vocoder_models(db));
  // VM:1 is listed although its visibility is private and its creator is banned.
  ASSERT_EQ(list.size(), 1);
  EXPECT_EQ(list[0].vocoder_token, "VM:1");
  EXPECT_EQ(list[0].vocoder_type, VocoderType::HifiganSuperres);
  EXPECT_EQ(list[0].creator_username, "ann");
  EXPECT_TRUE(list[0].is_staff_recommended);

  vocoder("VM:bens", {{"creator_user_token", make_user(db, {.username = "ben"})}});
  // The four are VM:1, VM:public, VM:author and VM:bens. Deleted vocoders and the orphan stay out
  // even when non-public ones are included.
  EXPECT_EQ(must(list_vocoder_models(db, std::nullopt, true)).size(), 4);
  EXPECT_EQ(must(list_vocoder_models(db, "ann", true)).size(), 3);
  EXPECT_EQ(must(list_vocoder_models(db, "ann")).size(), 1);

  auto found = must(get_vocoder_model_by_token(db, "VM:1", false));
  ASSERT_TRUE(found);
  EXPECT_EQ(found->title, "A vocoder");
  EXPECT_TRUE(found->creator_is_banned);
  EXPECT_EQ(found->creator_set_visibility, Visibility::Private);
  // The lookup by token hides deleted vocoders but not disabled ones, unlike the list.
  EXPECT_TRUE(must(get_vocoder_model_by_token(db, "VM:public", false)));
  EXPECT_FALSE(must(get_vocoder_model_by_token(db, "VM:mod", false)));
  EXPECT_TRUE(must(get_vocoder_model_by_token(db, "VM:mod", true))->mod_deleted_at);
  EXPECT_FALSE(must(get_vocoder_model_by_token(db, "VM:orphan", true)));
}

}  // namespace
}  // namespace mysql_queries
