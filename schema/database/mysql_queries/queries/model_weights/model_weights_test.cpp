/*
 * Runs the model weight queries against a test database and compares their results with rows that
 * the tests insert first. The fixture supplies the database, one user and a helper that fills in
 * the columns a test doesn't mention, so each test spells out what matters to it. Single records
 * are compared as whole JSON texts, put together from shared pieces, and lists as strings of
 * titles in the order returned. A title is also the end of its weight's token, which is how a test
 * can predict a token such as weight_1.
 */
#include "schema/database/mysql_queries/queries/model_weights/model_weights.h"

#include <gmock/gmock.h>

#include "lib/json/json.h"
#include "schema/database/mysql_queries/queries/voice_conversion/voice_conversion_models.h"
#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

// Tests reuse tokens such as weight_1 and expect exact lists, so they count on a database without
// rows from earlier tests.
class ModelWeightsTest : public testing::Test {
 protected:
  // Inserts a public image model of ann's, unless the columns say otherwise.
  ModelWeightToken weight(std::string_view name, Columns columns = {}) {
    ModelWeightToken token("weight_" + std::string(name));
    db.insert("model_weights", with_defaults(std::move(columns), {{"token", token},
                                                                  {"title", name},
                                                                  {"weights_type", "loRA"},
                                                                  {"weights_category", "image_generation"},
                                                                  {"creator_user_token", ann},
                                                                  {"creator_set_visibility", "public"}}));
    return token;
  }
  TestDatabase db;
  // Must stay below db, because members are initialized in the order of declaration and this one
  // already writes to the database.
  UserToken ann = make_user(db, {.username = "ann"});
};

// Puts a space after each title, so records titled e and d become "e d ". The record types hold
// the title at different depths, and the branch is chosen at compile time by which member exists,
// so the other branches needn't compile for a given type.
template <class Weight>
std::string names(const std::vector<Weight>& weights) {
  std::string names;
  for (const Weight& weight : weights) {
    if constexpr (requires { weight.weight; }) names += weight.weight.title.title + " ";
    else if constexpr (requires { weight.title.title; }) names += weight.title.title + " ";
    else names += weight.title + " ";
  }
  return names;
}

// These values differ from the defaults in weight(), so a column that isn't passed on shows in the
// JSON. The file size is above 4294967295 and wouldn't fit into 32 bits.
const Columns everything = {{"title", "A weight"},
                            {"weights_type", "tt2"},
                            {"weights_category", "text_to_speech"},
                            {"maybe_description_markdown", "*hi*"},
                            {"maybe_description_rendered_html", "<i>hi</i>"},
                            {"maybe_ietf_language_tag", "en-GB"},
                            {"maybe_ietf_primary_language_subtag", "en"},
                            {"creator_ip_address", "10.0.0.1"},
                            {"creator_set_visibility", "hidden"},
                            {"maybe_last_update_user_token", "user_mod"},
                            {"original_download_url", "https://example.com/x"},
                            {"original_filename", "x.bin"},
                            {"file_size_bytes", 5'000'000'000},
                            {"file_checksum_sha2", "sha"},
                            {"public_bucket_hash", "hash"},
                            {"maybe_public_bucket_prefix", "prefix_"},
                            {"maybe_public_bucket_extension", ".bin"},
                            {"cached_usage_count", 7},
                            {"version", 3},
                            {"maybe_migration_old_model_token", "TM:old"},
                            {"created_at", "2024-05-01 12:00:00"},
                            {"updated_at", "2024-05-02 12:00:00"}};

// The expected JSON is cut where the two record types differ. This piece opens the object and the
// last one closes it, while creator token, languages and counters are filled in between. The
// comparison is by text, so the order of the keys counts, too.
constexpr std::string_view head =
    R"({"token":"weight_1","title":"A weight","weights_type":"tt2","weights_category":"text_to_speech",)"
    R"("maybe_description_markdown":"*hi*","maybe_description_rendered_html":"<i>hi</i>",)";
// The creator's names come from the user's row, the cover hash from the media file and the three
// counts from entity_stats, so this piece matches only if each of these joins finds its row.
constexpr std::string_view source =
    R"("creator_username":"ann","creator_display_name":"Ms ann","creator_gravatar_hash":"hash_ann",)"
    R"("creator_ip_address":"10.0.0.1","creator_set_visibility":"hidden","maybe_last_update_user_token":"user_mod",)"
    R"("original_download_url":"https://example.com/x","original_filename":"x.bin","file_size_bytes":5000000000,)"
    R"("file_checksum_sha2":"sha","public_bucket_hash":"hash","maybe_public_bucket_prefix":"prefix_",)"
    R"("maybe_public_bucket_extension":".bin","maybe_cover_image_public_bucket_hash":"cover_hash",)"
    R"("maybe_cover_image_public_bucket_prefix":null,"maybe_cover_image_public_bucket_extension":null,)"
    R"("maybe_ratings_positive_count":1,"maybe_ratings_negative_count":2,"maybe_bookmark_count":3,)";
constexpr std::string_view times =
    R"("version":3,"created_at":"2024-05-01T12:00:00Z","updated_at":"2024-05-02T12:00:00Z","user_deleted_at":null,)"
    R"("mod_deleted_at":null})";

TEST_F(ModelWeightsTest, OneIsReadWithItsRelatedRecords) {
  auto columns = everything;
  auto cover = make_media_file(db, {{"public_bucket_directory_hash", "cover_hash"}});
  columns.emplace_back("maybe_cover_image_media_file_token", cover);
  auto token = weight("1", columns);
  // A second row, so that a lookup that ignored its condition could return the wrong weight.
  weight("2");
  db.insert("entity_stats", {{"entity_type", "model_weight"},
                             {"entity_token", token},
                             {"ratings_positive_count", 1},
                             {"ratings_negative_count", 2},
                             {"bookmark_count", 3}});
  // Has the weight's token but another entity type. A join on the token alone would match two rows
  // and might report the counts of this one.
  db.insert("entity_stats", {{"entity_type", "media_file"}, {"entity_token", token}});
  db.insert("featured_items", {{"entity_type", "model_weight"}, {"entity_token", token}});
  db.insert("model_weights_extension_tts_details", {{"model_weights_token", token},
                                                    {"ietf_language_tag", "es-MX"},
                                                    {"ietf_primary_language_subtag", "es"},
                                                    {"maybe_default_pretrained_vocoder", "waveglow"},
                                                    {"text_pipeline_type", "legacy_fakeyou"}});

  auto creator = fmt::format(R"("creator_user_token":"{}",)", ann);
  // The language must be en-GB from the weight's own row, although a voice row with es-MX exists.
  EXPECT_EQ(json::write(must(get_weight_by_token(db, token, false))),
            fmt::format(R"({}"maybe_ietf_language_tag":"en-GB","maybe_ietf_primary_language_subtag":"en",{}{})"
                        R"("cached_usage_count":7,"is_featured":true,{})",
                        head, creator, source, times));
  // This record takes the language from the voice row, places it after the creator's data, and has
  // neither a usage count nor a featured flag.
  auto as_voice =
      fmt::format(R"({}{}{}"maybe_ietf_language_tag":"es-MX","maybe_ietf_primary_language_subtag":"es",)"
                  R"("maybe_default_pretrained_vocoder":"waveglow","maybe_text_pipeline_type":"legacy_fakeyou",{})",
                  head, creator, source, times);
  EXPECT_EQ(json::write(must(get_weight_for_legacy_tts_info(db, token.text, false))), as_voice);
  // TM:old is stored in maybe_migration_old_model_token, so the old token must lead to the same
  // record.
  EXPECT_EQ(json::write(must(get_weight_for_legacy_tts_info_with_legacy_tts_token(db, "TM:old", false))), as_voice);
  // Reading the JSON and writing it again must lose nothing, null fields included.
  EXPECT_EQ(json::write(json::read<ModelWeightForLegacyTtsInfo>(as_voice).value()), as_voice);
}

TEST_F(ModelWeightsTest, DeletedOnesAreShownOnRequest) {
  auto by_user = weight("1", {{"user_deleted_at", "2024-05-01 12:00:00"}});
  auto by_mod = weight("2", {{"user_deleted_at", "2024-05-01 12:00:00"}, {"mod_deleted_at", "2024-05-01 12:00:00"}});
  auto orphan = weight("3", {{"creator_user_token", "user_gone"}});
  db.insert("featured_items",
            {{"entity_type", "model_weight"}, {"entity_token", by_user}, {"deleted_at", "2024-05-01 12:00:00"}});
  // Both weights are hidden at first and appear with the flag. The undelete at the end of each
  // pass clears only the user's deletion, which the checks after the loop rely on: weight 1 is
  // back, while weight 2 still has its mod_deleted_at.
  for (const auto& token : {by_user, by_mod}) {
    EXPECT_FALSE(must(get_weight_by_token(db, token, false)));
    EXPECT_TRUE(must(get_weight_by_token(db, token, true))->times.user_deleted_at);
    EXPECT_FALSE(must(get_weight_for_legacy_tts_info(db, token.text, false)));
    // There is no voice row, so the pipeline type is empty, but the weight itself must still be
    // found.
    EXPECT_FALSE(must(get_weight_for_legacy_tts_info(db, token.text, true))->maybe_text_pipeline_type);
    must(undelete_weights_as_user(db, token));
  }
  // The featured row has a deletion time and so doesn't count. Reading the field also requires
  // that the weight is visible again.
  EXPECT_FALSE(must(get_weight_by_token(db, by_user, false))->is_featured);
  EXPECT_FALSE(must(get_weight_by_token(db, by_mod, false)));
  // The flag for deleted weights doesn't help here: a weight whose creator has no user row is left
  // out in any case.
  EXPECT_FALSE(must(get_weight_by_token(db, orphan, true)));
}

TEST_F(ModelWeightsTest, AvailableOnesArePagedInBothDirections) {
  // Later insertions get higher ids, so the default order, newest first, starts with e.
  for (const char* name : {"a", "b", "c", "d", "e"}) weight(name);
  weight("hidden", {{"creator_set_visibility", "hidden"}});
  weight("deleted", {{"mod_deleted_at", "2024-05-01 12:00:00"}});
  weight("withdrawn", {{"user_deleted_at", "2024-05-01 12:00:00"}});
  weight("orphan", {{"creator_user_token", "user_gone"}});
  auto ben = make_user(db, {.username = "ben"});
  weight("bens", {{"weights_type", "tt2"}, {"weights_category", "text_to_speech"}, {"creator_user_token", ben}});
  // The default filter keeps bens, which is a tt2, out of the paging checks. The later calls pass
  // filters without that type, so bens, inserted last, leads their results.
  auto list = [&](KeysetPage page, ModelWeightFilter filter = {.maybe_weights_type = WeightsType::LoRA}) {
    return must(list_available_weights(db, filter, page));
  };
  auto first = list({.limit = 2});
  EXPECT_EQ(names(first), "e d ");
  // The cursor is the id of the last record seen and is itself excluded: after d come c and b.
  auto second = list({.limit = 2, .maybe_cursor_id = first.back().weight_id});
  EXPECT_EQ(names(second), "c b ");
  // The third member looks to the other side of the cursor but keeps the sort order: the two rows
  // before c are d and e, and they are returned as e, d.
  EXPECT_EQ(names(list({2, second.front().weight_id, true})), "e d ");
  EXPECT_EQ(names(list({.limit = 2, .sort_ascending = true})), "a b ");
  // In ascending order, the rows before c are a and b.
  EXPECT_EQ(names(list({2, second.front().weight_id, true, true})), "a b ");

  EXPECT_EQ(names(list({9}, {.maybe_weights_category = WeightsCategory::TextToSpeech})), "bens ");
  EXPECT_EQ(names(list({9}, {.maybe_creator_username = "ben"})), "bens ");
  // Each flag admits one kind of weight. With include_non_public, the search goes on from bens
  // past orphan, withdrawn and deleted to hidden, and the limit ends it there.
  EXPECT_EQ(names(list({2}, {.include_non_public = true})), "bens hidden ");
  EXPECT_EQ(names(list({3}, {.include_mod_deleted = true})), "bens deleted e ");
  EXPECT_EQ(names(list({3}, {.include_user_deleted = true})), "bens withdrawn e ");
}

TEST_F(ModelWeightsTest, ThoseOfOneCreatorAreListedByAge) {
  // The order of insertion is old, new, middle, so sorting by id instead of created_at would fail
  // the checks below.
  weight("old", {{"created_at", "2020-01-01 00:00:00"}});
  weight("new", {{"created_at", "2024-01-01 00:00:00"}});
  weight("middle", {{"created_at", "2022-01-01 00:00:00"}, {"creator_set_visibility", "private"}});
  weight("deleted", {{"user_deleted_at", "2024-05-01 12:00:00"}});
  weight("other", {{"creator_user_token", make_user(db)}});
  auto list = [&](bool include_non_public, OffsetPage page) {
    return must(list_weights_by_creator_username(
        db, {.maybe_creator_username = "ann", .include_non_public = include_non_public}, page));
  };
  EXPECT_EQ(names(list(true, {.limit = 2}).records), "new middle ");
  EXPECT_EQ(list(true, {.limit = 2}).total_page_count, 1);
  // Three weights match, so one is left after the two of the first page.
  EXPECT_EQ(names(list(true, {2, 2}).records), "old ");
  // Without the flag the private one drops out, too. The deleted one is missing either way.
  EXPECT_EQ(names(list(false, {.limit = 9, .sort_ascending = true}).records), "old new ");
}

TEST_F(ModelWeightsTest, ListsByTokenShowOnlyPublicOnes) {
  auto open = weight("open"), hidden = weight("hidden", {{"creator_set_visibility", "hidden"}}),
       deleted = weight("deleted", {{"user_deleted_at", "2024-05-01 12:00:00"}});
  weight("other");
  // Contains a repeated token, which must give one record, and a token without a row, which must
  // be skipped without an error.
  const std::vector tokens{deleted, open, open, hidden, ModelWeightToken("weight_none")};
  EXPECT_EQ(names(must(list_weights_by_tokens(db, tokens, false))), "open ");
  // The flag adds deleted weights, but hidden ones stay out.
  EXPECT_EQ(names(must(list_weights_by_tokens(db, tokens, true))), "deleted open ");
  // MySQL rejects an empty IN list as a syntax error, so no tokens at all is a case of its own.
  EXPECT_THAT(must(list_weights_by_tokens(db, {}, true)), IsEmpty());
}

TEST_F(ModelWeightsTest, VoicesHaveALanguage) {
  auto spanish = weight("spanish", {{"weights_type", "tt2"}, {"creator_set_visibility", "private"}});
  // The fr in the weight's own row must be ignored: without a voice row, both language columns are
  // en.
  weight("plain", {{"weights_type", "tt2"}, {"maybe_ietf_language_tag", "fr"}});
  weight("deleted", {{"weights_type", "tt2"}, {"user_deleted_at", "2024-05-01 12:00:00"}});
  weight("image");
  // Leaves out the primary subtag to show that each column falls back separately: the tag is
  // es-MX, yet the subtag becomes en.
  db.insert("model_weights_extension_tts_details", {{"model_weights_token", spanish}, {"ietf_language_tag", "es-MX"}});
  std::vector<std::string> voices;
  for (const auto& voice : must(list_model_weights_for_text_to_speech(db)))
    voices.push_back(fmt::format("{} {} {} {} {}", voice.title, voice.ietf_language_tag,
                                 voice.ietf_primary_language_subtag, voice.creator_set_visibility,
                                 voice.creator_username));
  EXPECT_THAT(voices, UnorderedElementsAre("spanish es-MX en private ann", "plain en en public ann"));
}

TEST_F(ModelWeightsTest, ListsOfTypesIncludeDeletedOnes) {
  // Deleted and without a user row, yet expected in the list, so neither the deletion filter nor
  // the creator join may apply there.
  weight("1", {{"user_deleted_at", "2024-05-01 12:00:00"}, {"creator_user_token", "user_gone"}});
  db.insert("voice_conversion_models", {{"token", "vcm_1"}, {"model_type", "soft_vc"}});
  EXPECT_EQ(debug(must(list_model_weight_info_lite(db))),
            "[ModelWeightInfoLite { token: ModelWeightToken(\"weight_1\"), weights_type: LoRA }]");
  EXPECT_EQ(debug(must(list_voice_conversion_model_info_lite(db))),
            "[VoiceConversionModelInfoLite { token: VoiceConversionModelToken(\"vcm_1\"), model_type: SoftVc }]");
  // A type that the enum doesn't know makes the whole list fail instead of dropping one row.
  weight("2", {{"weights_type", "odd"}});
  EXPECT_FALSE(list_model_weight_info_lite(db));
}

}  // namespace
}  // namespace mysql_queries
