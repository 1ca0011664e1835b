/*
 * Tests how categories are listed, found, changed, deleted and restored, against a test database.
 * Each test starts with the same six categories, whose tokens tell their state, so the expected
 * lists can be read as states.
 */
#include "schema/database/mysql_queries/queries/model_categories/model_categories.h"

#include <gmock/gmock.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using enum ViewState;
using testing::UnorderedElementsAre;

// The fixture is built anew for each test, so changes made by one test don't reach the next.
class ModelCategoriesTest : public testing::Test {
 protected:
  ModelCategoriesTest() {
    category("approved", {{"is_mod_approved", true}});
    category("refused", {{"is_mod_approved", false}});
    category("new");
    category("deleted", {{"is_mod_approved", true}, {"deleted_at", "2024-05-01 12:00:00"}});
    category("deleted_new", {{"deleted_at", "2024-05-01 12:00:00"}});
    category("w2l", {{"model_type", "w2l"}, {"is_mod_approved", true}});
  }
  // The given columns take precedence over the defaults. Columns in neither set are left to the
  // database, so "new" has no approval value at all, unlike "refused", where it is false.
  void category(const char* token, Columns columns = {}) {
    db.insert("model_categories",
              with_defaults(std::move(columns),
                            {{"token", token}, {"name", token}, {"creator_user_token", ann}, {"model_type", "tts"}}));
  }
  // Asks for tts categories only, so "w2l" never shows up in these lists.
  std::vector<std::string> list(ViewState deleted, ViewState unapproved) {
    std::vector<std::string> tokens;
    for (const auto& category : must(list_categories(db, {model_categories::ModelType::Tts, deleted, unapproved})))
      tokens.push_back(category.category_token);
    return tokens;
  }
  TestDatabase db;
  // Must stay below db, because members are initialized in the order of their declaration and this
  // one inserts a row. Both are ready before the constructor's body uses them.
  UserToken ann = make_user(db, {.username = "ann"});
};

TEST_F(ModelCategoriesTest, AreListedByTheirState) {
  EXPECT_THAT(list(Exclude, Exclude), UnorderedElementsAre("approved"));
  EXPECT_THAT(list(Exclude, Include), UnorderedElementsAre("approved", "refused", "new"));
  // Refused and not yet reviewed categories both count as unapproved.
  EXPECT_THAT(list(Exclude, Only), UnorderedElementsAre("refused", "new"));
  EXPECT_THAT(list(Include, Exclude), UnorderedElementsAre("approved", "deleted"));
  EXPECT_THAT(list(Only, Include), UnorderedElementsAre("deleted", "deleted_new"));
  // Without a model type, "w2l" is included and the list holds the whole fixture.
  EXPECT_EQ(must(list_categories(db, {.deleted = Include, .unapproved = Include})).size(), 6);
  // No user is created for this token. The category is still found, because the filter compares
  // the category's own column and not the joined user.
  category("bens", {{"is_mod_approved", true}, {"creator_user_token", "user_ben"}});
  EXPECT_THAT(must(list_categories(db, {.maybe_scope_creator_user_token = UserToken("user_ben")})),
              UnorderedElementsAre(testing::Field(&ModelCategory::name, "bens")));
}

TEST_F(ModelCategoriesTest, AreFoundInAnyStateUnlessTheirCreatorIsGone) {
  auto found = must(get_category_by_token(db, "deleted_new"));
  ASSERT_TRUE(found);
  EXPECT_EQ(found->creator_username, "ann");
  EXPECT_TRUE(found->deleted_at);
  EXPECT_EQ(found->is_mod_approved, std::nullopt);
  // Compares with false, since a plain truth test of the optional would only tell whether there is
  // a value.
  EXPECT_EQ(must(get_category_by_token(db, "refused"))->is_mod_approved, false);
  must(Transactor(db).execute("DELETE FROM users"));
  EXPECT_FALSE(must(get_category_by_token(db, "approved")));
  // The default filter still finds "approved" and "w2l", so there is a first element to look at.
  EXPECT_FALSE(must(list_categories(db, {}))[0].creator_username);
}

TEST_F(ModelCategoriesTest, CanBeChangedDeletedAndRestored) {
  // The fields left out here are written too, as false or NULL, which is why
  // can_directly_have_models is false below.
  must(update_model_category(db, "new",
                             {.name = "Newer",
                              .can_have_subcategories = true,
                              .maybe_super_category_token = "approved",
                              .is_mod_approved = true,
                              .maybe_mod_user_token = "user_mod"}));
  auto changed = must(get_category_by_token(db, "new"));
  EXPECT_EQ(changed->name, "Newer");
  EXPECT_TRUE(changed->can_have_subcategories);
  EXPECT_FALSE(changed->can_directly_have_models);
  EXPECT_EQ(changed->maybe_super_category_token, "approved");
  EXPECT_EQ(changed->maybe_mod_user_token, "user_mod");
  must(toggle_model_category_soft_delete(db, "new", true));
  must(toggle_model_category_soft_delete(db, "deleted", false));
  // "new" is now approved but deleted, and "deleted" was approved from the start, so only its
  // restoration was needed to list it.
  EXPECT_THAT(list(Exclude, Exclude), UnorderedElementsAre("approved", "deleted"));
}

}  // namespace
}  // namespace mysql_queries
