/*
 * Tests the endpoints for voice categories: proposing and creating them, assigning voices, the
 * public list, the computed map from categories to voices, and the moderation by staff. The
 * fixture writes categories and voices straight into the test server's database, and each test
 * then sends requests as a signed-out visitor, a user or a moderator. Results are checked in the
 * responses and, where these don't show enough, in the table rows.
 */
#include "service/web/lumora_web/testing/staff_test.h"

namespace {

using testing::Pair;

class CategoriesTest : public StaffTest {
 protected:
  // Creates a category. Unless the columns say otherwise, it is approved, and its name is its token.
  void category(const char* token, Columns columns = {}) {
    // Inserting directly allows states that the endpoints refuse to create, such as categories
    // that are each other's parents.
    server.db.insert("model_categories", with_defaults(std::move(columns), {{"token", token},
                                                                            {"name", token},
                                                                            {"model_type", "tts"},
                                                                            {"creator_user_token", ann},
                                                                            {"is_mod_approved", true},
                                                                            {"can_directly_have_models", true},
                                                                            {"can_have_subcategories", true},
                                                                            {"can_only_mods_apply", false}}));
  }
  // Creates a voice of Ann's.
  void voice(const std::string& token, Columns columns = {}, std::vector<const char*> categories = {}) {
    server.db.insert("tts_models", with_defaults(std::move(columns), {{"token", token},
                                                                      {"title", token},
                                                                      {"tts_model_type", "vits"},
                                                                      {"creator_user_token", ann},
                                                                      {"creator_set_visibility", "public"},
                                                                      {"ietf_primary_language_subtag", "en"}}));
    // Skips the assignment endpoint, so a voice can also be put into an unapproved category
    // without any check of the rights.
    for (auto category : categories)
      server.db.insert("tts_category_assignments", {{"model_token", token}, {"category_token", category}});
  }

  // Returns the bare body on success and puts the status before it otherwise, so one string
  // comparison covers both: a refusal reads 401 "NotAuthorized", with the quotes of the JSON
  // string.
  std::string assign(const http::Headers& who, const char* category, const char* voice, bool assign = true) {
    auto response = server.ask(
        "POST", "/category/assign/tts", who,
        fmt::format(R"({{"category_token":"{}","tts_model_token":"{}","assign":{}}})", category, voice, assign));
    return response.status == 200 ? response.body : fmt::format("{} {}", response.status, response.body);
  }

  struct Computed {
    ModelTokensByCategoryToken category_token_to_tts_model_tokens;
  };
  auto computed() {
    return ask_for<Computed>("GET", "category/computed_assignments/tts", signed_out)
        .category_token_to_tts_model_tokens.recursive;
  }
  // These two categories are in the computed map even if the category table is empty.
  const std::string latest = "SYNTHETIC_CATEGORY:LATEST_MODELS", trending = "SYNTHETIC_CATEGORY:TRENDING_MODELS";
};

TEST_F(CategoriesTest, UsersProposeCategoriesAndStaffCreateThem) {
  const auto create = "/category/create";
  EXPECT_EQ(post(create, signed_out, "{}"), "401");
  // Each request lacks one field less than the one before, which fixes the order of the checks.
  // This one has neither a model type nor an idempotency token, and the model type is reported.
  EXPECT_EQ(post(create, as_ann, R"({"name":"n"})"), "400 no model type");
  EXPECT_EQ(post(create, as_ann, R"({"model_type":"tts"})"), "400 no idempotency token provided");
  EXPECT_EQ(post(create, as_ann, R"({"model_type":"tts","idempotency_token":"i"})"), "400 no name provided");
  const auto with_switches = R"({"model_type":"w2l","idempotency_token":"i","name":"Fun 🎉",
      "can_directly_have_models":false,"can_have_subcategories":true,"can_only_mods_apply":true})";
  auto token = value(post(create, as_ann, with_switches), "token");
  post(create, with_switches);
  post(create, R"({"model_type":"tts","idempotency_token":"i","name":"n"})");
  // NULL columns are left out of a row's text, so Ann's row has four values instead of five:
  // unapproved, no moderator, then the switches. She sent 0 1 1 but got the defaults 1 0 0. The
  // same request from staff keeps 0 1 1 and is approved at once; the last one, without switches,
  // gets the defaults.
  EXPECT_THAT(rows("is_mod_approved, maybe_mod_user_token, can_directly_have_models, can_have_subcategories, "
                   "can_only_mods_apply",
                   "model_categories ORDER BY id"),
              ElementsAre("0 1 0 0", "1 user_mod 0 1 1", "1 user_mod 1 0 0"));

  // Sets the comment on Ann's category too. She sees null in its place although she created it,
  // while staff see the text.
  execute("UPDATE model_categories SET maybe_mod_comments = 'dull'");
  EXPECT_EQ(get("/category/view/" + token, as_ann),
            R"({"success":true,"category":{"category_token":")" + token + one_line(R"(
      ","model_type":"w2l","maybe_super_category_token":null,"can_directly_have_models":true,
      "can_have_subcategories":false,"can_only_mods_apply":false,"name":"Fun 🎉","maybe_dropdown_name":null,
      "creator_user_token":"user_ann","creator_username":"ann","creator_display_name":"Ms ann",
      "creator_gravatar_hash":"hash_ann","is_mod_approved":false,"maybe_mod_comments":null,"created_at":T,
      "updated_at":T,"deleted_at":null}})"));
  EXPECT_EQ(value(get("/category/view/" + token), "maybe_mod_comments"), "dull");
  EXPECT_EQ(get("/category/view/CAT:none", signed_out), "404");
}

TEST_F(CategoriesTest, RestrictsWhoMayAssignVoices) {
  category("open");
  category("staff", {{"can_only_mods_apply", true}});
  category("proposed", {{"is_mod_approved", std::nullopt}});
  category("deleted", {{"deleted_at", utc_now()}});
  category("heading", {{"can_directly_have_models", false}});
  voice("free");
  voice("locked", {{"is_locked_from_use", true}});
  voice("frozen", {{"is_locked_from_user_modification", true}});
  voice("gone", {{"user_deleted_at", utc_now()}});
  const std::string refused = R"(401 "NotAuthorized")", hidden = R"(404 "ModelNotFound")",
                    unfit = R"(400 "CategoryNotApplicable")", unknown = R"(404 "CategoryNotFound")";
  // Each case is sent by Ann, who owns the voices, and then by a moderator. To Ann, a proposed or
  // deleted category looks like a missing voice, whereas staff may use both. A category that can't
  // directly have models is refused to staff as well. Where both succeed, the second request
  // repeats an existing assignment and is still answered with success.
  const struct {
    const char *category, *voice;
    std::string to_owner, to_staff;
  } cases[] = {
      {"open", "free", done, done},      {"staff", "free", refused, done},  {"proposed", "free", hidden, done},
      {"deleted", "free", hidden, done}, {"heading", "free", unfit, unfit}, {"none", "free", unknown, unknown},
      {"open", "locked", refused, done}, {"open", "frozen", refused, done}, {"open", "gone", hidden, done},
      {"open", "none", hidden, hidden},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(assign(as_ann, c.category, c.voice), c.to_owner) << c.category << " " << c.voice;
    EXPECT_EQ(assign(as_mod, c.category, c.voice), c.to_staff) << c.category << " " << c.voice;
  }
  // Ben is signed in but doesn't own the voice, and gets the same answer as a visitor who is
  // signed out.
  EXPECT_EQ(assign(as_ben, "open", "free"), refused);
  EXPECT_EQ(assign(signed_out, "open", "free"), refused);
  // Removing is allowed even where assigning isn't, so a voice can still leave a category that no
  // longer takes any.
  EXPECT_EQ(assign(as_ann, "heading", "free", false), done);
}

TEST_F(CategoriesTest, AnAssignmentKeepsItsRow) {
  category("open");
  voice("free");
  auto after = [&](const http::Headers& who, bool is_assigned) {
    EXPECT_EQ(assign(who, "open", "free", is_assigned), done);
    // Without IFNULL, a missing first user would vanish from the text, and the remover would look
    // like the one who added the voice.
    return rows("deleted_at IS NULL, IFNULL(category_addition_user_token, '-'), category_removal_user_token",
                "tts_category_assignments");
  };
  // Removing an assignment that never existed still succeeds and leaves a row that is already
  // marked as deleted.
  EXPECT_THAT(after(as_ann, false), ElementsAre("0 - user_ann"));
  // Assigning again revives the same row: deleted_at is cleared, but the user who removed it last
  // stays recorded until the next removal replaces them.
  EXPECT_THAT(after(as_ann, true), ElementsAre("1 user_ann user_ann"));
  EXPECT_THAT(after(as_mod, false), ElementsAre("0 user_ann user_mod"));
}

TEST_F(CategoriesTest, ThePublicListEndsWithTheBuiltInOnes) {
  category("CAT:1", {{"name", "A"}, {"maybe_dropdown_name", "top 10"}});
  category("CAT:2", {{"name", "Top 9"}, {"maybe_super_category_token", "CAT:1"}});
  category("CAT:3", {{"is_mod_approved", false}});
  auto list = get("category/list/tts", signed_out);
  // The order ignores case and compares numbers by value, so "Top 9" precedes "top 10". CAT:2 has
  // no dropdown name and shows its name instead. The unapproved CAT:3 is missing, and the built-in
  // ones follow after the sorted ones.
  EXPECT_THAT(values(list, "name_for_dropdown"),
              ElementsAre("Top 9", "top 10", "Latest Voices 🎁", "Trending Voices 🔥"));
  // Only the latest voices must not be sorted by the client, since their order carries meaning.
  EXPECT_THAT(values(list, "should_be_sorted"), ElementsAre("true", "true", "false", "true"));
  EXPECT_THAT(list, HasSubstr(one_line(R"(
      {"category_token":"CAT:2","maybe_super_category_token":"CAT:1","model_type":"tts","name":"Top 9",
      "name_for_dropdown":"Top 9","can_directly_have_models":true,"can_have_subcategories":true,
      "can_only_mods_apply":false,"is_mod_approved":true,"is_synthetic":false,)")));
  EXPECT_THAT(list, EndsWith(one_line(R"(
      "can_directly_have_models":false,"can_have_subcategories":false,"can_only_mods_apply":true,"is_mod_approved":null,
      "is_synthetic":true,"should_be_sorted":true,"created_at":"1970-01-01T00:00:00Z",
      "updated_at":"1970-01-01T00:00:00Z","deleted_at":null}]})")));
  EXPECT_EQ(get("/category/list/tts", signed_out), list);
}

TEST_F(CategoriesTest, AVoiceAlsoBelongsToPublicAncestors) {
  const auto parent = "maybe_super_category_token";
  category("A");
  category("B", {{parent, "A"}});
  category("C", {{parent, "B"}});
  category("Hidden", {{parent, "A"}, {"is_mod_approved", false}});
  category("I", {{parent, "Hidden"}});
  category("Loop1", {{parent, "Loop2"}});
  category("Loop2", {{parent, "Loop1"}});
  category("Nothing");
  // In both B and its child C, to show that a voice reached by two ways is listed once.
  voice("ten", {{"title", "voice 10"}}, {"B", "C"});
  voice("nine", {{"title", "Voice 9"}, {"creator_set_visibility", "odd"}}, {"B"});  // which counts as public
  voice("a1", {{"title", "ana"}}, {"Hidden", "Loop1"});
  voice("a2", {{"title", "ANA"}}, {"I", "Loop2"});
  voice("locked", {{"is_locked_from_use", true}}, {"A"});
  voice("private", {{"creator_set_visibility", "private"}}, {"A"});
  voice("hidden", {{"creator_set_visibility", "hidden"}}, {"A"});
  // The voice "nine" gets no analytics, which keeps it out of the trending ones.
  for (auto token : {"ten", "a1", "locked", "private", "hidden"})
    server.db.insert("trending_model_analytics",
                     {{"model_token", token}, {"model_type", "tts"}, {"window_name", "last_3_hours"}});

  auto map = computed();
  // Voices climb from C to B to A, but an unapproved category stops them: "a2" doesn't reach
  // Hidden from I, and "a1" doesn't reach A from Hidden. The two loops end and share their voices.
  // "Nothing" has no voices and so no entry. Locked voices are left out of normal categories and
  // the latest ones, but not of the trending ones; private and hidden voices appear nowhere.
  EXPECT_THAT(
      map, ElementsAre(Pair("A", ElementsAre("nine", "ten")), Pair("B", ElementsAre("nine", "ten")),
                       Pair("C", ElementsAre("ten")), Pair("Hidden", ElementsAre("a1")), Pair("I", ElementsAre("a2")),
                       Pair("Loop1", ElementsAre("a1", "a2")), Pair("Loop2", ElementsAre("a1", "a2")),
                       Pair(latest, ElementsAre("a1", "a2", "nine", "ten")),
                       Pair(trending, ElementsAre("a1", "locked", "ten"))));
  execute("DELETE FROM tts_category_assignments");
  // The assignments are gone, yet the map is unchanged, so it comes from the cache.
  EXPECT_EQ(computed(), map);
}

TEST_F(CategoriesTest, TheBuiltInCategoriesHaveThirtyVoicesEach) {
  auto now = utc_now();
  std::vector<std::string> voices;
  for (int i = 0; i < 40; ++i) {
    const auto& token = voices.emplace_back(fmt::format("v{}", i));
    // v0 to v9 are German, v10 to v19 Spanish and the other twenty English. The integer division
    // by 20 makes v0 to v19 an hour newer than v20 to v39.
    voice(token, {{"ietf_primary_language_subtag", i < 10   ? "de"
                                                   : i < 20 ? "es"
                                                            : "en"},
                  {"created_at", DateTime(now - std::chrono::hours(i / 20))}});
    server.db.insert(
        "trending_model_analytics",
        {{"model_token", token}, {"model_type", "tts"}, {"window_name", "last_3_hours"}, {"numeric_value", 100 - i}});
    server.db.insert(
        "trending_model_analytics",
        {{"model_token", token}, {"model_type", "tts"}, {"window_name", "all_time"}, {"numeric_value", 1000}});
  }
  // The latest are the twenty newer voices and ten of the older ones, in any language. The
  // trending ones begin with v10: the German voices are left out despite the highest values, 100
  // to 91, and exactly thirty remain.
  EXPECT_THAT(computed(), ElementsAre(Pair(latest, testing::ElementsAreArray(voices.data(), 30)),
                                      Pair(trending, testing::ElementsAreArray(voices.data() + 10, 30))));
}

TEST_F(CategoriesTest, AFailedComputationIsNotCached) {
  // Without the table the query fails. It is renamed back before the first check, so the request
  // at the end can succeed.
  execute("RENAME TABLE tts_category_assignments TO mislaid");
  auto response = server.ask("GET", "/v1/category/computed_assignments/tts");
  execute("RENAME TABLE mislaid TO tts_category_assignments");
  EXPECT_EQ(response.status, 500);
  EXPECT_EQ(response.body, R"("ServerError")");
  EXPECT_THAT(computed(), ElementsAre(Pair(latest, IsEmpty()), Pair(trending, IsEmpty())));
}

TEST_F(CategoriesTest, StaffCanMoveCategoriesWithinTheTree) {
  const auto parent = "maybe_super_category_token";
  category("A", {{"maybe_dropdown_name", "short"}});
  category("B", {{parent, "A"}});
  category("C", {{parent, "B"}});
  category("Leaf", {{"can_have_subcategories", false}});
  // Its own parent, a state that the endpoint refuses to create.
  category("Loop", {{parent, "Loop"}});
  auto move = [&](const char* token, const char* to) {
    return post(fmt::format("/moderation/categories/{}/edit", token), fmt::format(R"({{"name":"new","{}":"{}",
        "can_directly_have_models":false,"can_have_subcategories":true,"can_only_mods_apply":true,
        "is_mod_approved":false,"maybe_mod_comments":"moved"}})",
                                                                                  parent, to));
  };
  // In the path, %20 is a blank. Blanks around either token are dropped before they are compared,
  // so these are all A under A.
  for (auto [token, to] : {std::pair("A", "A"), {"A%20", "A"}, {"A", "A "}})
    EXPECT_EQ(move(token, to), "400 category cannot have itself as a parent");
  // C is below B and B below A, so this move would close a circle.
  EXPECT_EQ(move("A", "C"), "400 category cannot have one of its subcategories as a parent");
  EXPECT_EQ(move("A", "Leaf"), "400 parent category cannot have children");
  EXPECT_EQ(move("A", ""), "404");
  // The check of the ancestors has to end here although Loop leads back to itself.
  EXPECT_EQ(move("A", "Loop "), done);
  // Only A carries the moderator's token. Its dropdown name "short" is missing from the text
  // because the edit didn't send one, which set the column to NULL.
  EXPECT_THAT(rows("token, name, maybe_dropdown_name, maybe_super_category_token, can_directly_have_models, "
                   "can_have_subcategories,"
                   " can_only_mods_apply, is_mod_approved, maybe_mod_comments",
                   "model_categories WHERE maybe_mod_user_token = 'user_mod'"),
              ElementsAre("A new Loop 0 1 1 0 moved"));
  // A was unapproved by the move before, but staff may still use it as a parent.
  EXPECT_EQ(move("C", "A"), done);
}

TEST_F(CategoriesTest, StaffCanListCategoriesByState) {
  category("a", {{"maybe_mod_comments", "fine"}});
  category("C", {{"is_mod_approved", std::nullopt}});
  category("B");
  category("faces", {{"model_type", "w2l"}});
  auto names = [&](const std::string& query) {
    return values(get("/moderation/categories/tts/list?" + query), "name");
  };
  EXPECT_EQ(post("/moderation/categories/B/delete", R"({"set_delete":true})"), done);
  // By default, deleted categories are left out and unapproved ones are included. C, whose
  // approval is NULL, counts as unapproved and disappears with unapproved=exclude below. "faces"
  // has another model type and is never listed.
  EXPECT_THAT(names(""), ElementsAre("C", "a"));
  EXPECT_THAT(names("deleted=only"), ElementsAre("B"));
  EXPECT_THAT(names("deleted=include&unapproved=exclude"), ElementsAre("B", "a"));
  // A deletion only marks the category, so it can be undone, and B is back in the list below.
  EXPECT_EQ(post("/moderation/categories/B/delete", R"({"set_delete":false})"), done);
  EXPECT_THAT(values(get("/moderation/categories/tts/list"), "maybe_mod_comments"),
              ElementsAre("null", "null", "fine"));
}

}  // namespace
