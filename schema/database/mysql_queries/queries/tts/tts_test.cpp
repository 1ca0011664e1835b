/*
 * Runs the queries for voices, their results and both kinds of job against a test database. The
 * tests insert rows straight into the tables, which lets them store values that the typed structs
 * can't hold, such as an unknown visibility. They then call the query functions and compare the
 * returned records, or the stored columns where a record doesn't show them. Where a test needs a
 * successful query it unwraps the Result with must, so an empty optional inside means "not found"
 * and not "failed".
 */
#include <gmock/gmock.h>

#include "lib/json/json.h"
#include "lib/time/time.h"
#include "schema/database/mysql_queries/queries/tts/tts_jobs.h"
#include "schema/database/mysql_queries/queries/tts/tts_models.h"
#include "schema/database/mysql_queries/queries/tts/tts_results.h"
#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::Pair;
using testing::UnorderedElementsAre;

// GoogleTest builds a new fixture for each test, so tests share no rows and can reuse tokens such
// as TM:1.
class TtsTest : public testing::Test {
 protected:
  // Inserts a public voice of ann's. `columns` can override its values.
  void voice(std::string_view token, Columns columns = {}) {
    // The title defaults to the token, which some expected strings below rely on. A creator is
    // needed too, because a voice whose creator is missing isn't found.
    db.insert("tts_models", with_defaults(std::move(columns), {{"token", token},
                                                               {"title", token},
                                                               {"tts_model_type", "vits"},
                                                               {"creator_user_token", ann},
                                                               {"creator_set_visibility", "public"}}));
  }
  TestDatabase db;
  // Has to stay below db: members are initialized in the order of declaration, and make_user
  // inserts into db.
  UserToken ann = make_user(db, {.username = "ann"});
};

// ---- voices ----

TEST_F(TtsTest, RecordOfAVoiceIsCachedAsJson) {
  // The vocoder belongs to ben and the voice to ann, so the expected JSON shows whether the two
  // creators get mixed up.
  auto ben = make_user(db, {.username = "ben"});
  db.insert("vocoder_models", {{"token", "VM:1"}, {"title", "A \"vocoder\""}, {"creator_user_token", ben}});
  // Two values aren't returned as stored: the 2 in is_twitch_featured is read as true, and
  // "Private" with a capital letter comes back as "public". text_pipeline_type is left unset to
  // get a null in the JSON.
  voice("TM:1", {{"text_preprocessing_algorithm", "basic"},
                 {"maybe_custom_vocoder_token", "VM:1"},
                 {"maybe_default_pretrained_vocoder", "hifigan-superres"},
                 {"title", "A voice"},
                 {"description_markdown", "*hi*"},
                 {"description_rendered_html", "<i>hi</i>"},
                 {"ietf_language_tag", "en-GB"},
                 {"ietf_primary_language_subtag", "en"},
                 {"is_twitch_featured", 2},
                 {"user_ratings_positive_count", 1},
                 {"user_ratings_negative_count", 2},
                 {"user_ratings_total_count", 3},
                 {"creator_set_visibility", "Private"},
                 {"is_locked_from_use", true},
                 {"maybe_migration_new_model_weights_token", "weight_1"},
                 {"maybe_custom_mel_multiply_factor", 0.5},
                 {"creator_ip_address_creation", "10.0.0.1"},
                 {"creator_ip_address_last_update", "10.0.0.2"},
                 {"created_at", "2024-05-01 12:00:00"},
                 {"updated_at", "2024-05-02 12:00:00"}});
  // The text goes through fmt::format, so literal braces are doubled. The two single pairs take
  // the tokens in order of appearance: ben as creator of the vocoder, then ann as creator of the
  // voice. The comparison is on text, so the order of the keys matters as well as their values.
  auto expected = fmt::format(
      R"({{"model_token":"TM:1","tts_model_type":"vits","text_pipeline_type":null,)"
      R"("text_preprocessing_algorithm":"basic","maybe_custom_vocoder":{{"vocoder_token":"VM:1",)"
      R"("vocoder_title":"A \"vocoder\"","creator_user_token":"{}","creator_username":"ben",)"
      R"("creator_display_name":"Ms ben","creator_gravatar_hash":"hash_ben"}},)"
      R"("maybe_default_pretrained_vocoder":"hifigan-superres","creator_user_token":"{}","creator_username":"ann",)"
      R"("creator_display_name":"Ms ann","creator_gravatar_hash":"hash_ann","title":"A voice",)"
      R"("description_markdown":"*hi*","description_rendered_html":"<i>hi</i>","ietf_language_tag":"en-GB",)"
      R"("ietf_primary_language_subtag":"en","is_front_page_featured":false,"is_twitch_featured":true,)"
      R"("maybe_suggested_unique_bot_command":null,"user_ratings_positive_count":1,"user_ratings_negative_count":2,)"
      R"("user_ratings_total_count":3,"creator_set_visibility":"public","is_locked_from_use":true,)"
      R"("is_locked_from_user_modification":false,"maybe_migration_new_model_weights_token":"weight_1",)"
      R"("created_at":"2024-05-01T12:00:00Z","updated_at":"2024-05-02T12:00:00Z","maybe_moderator_fields":)"
      R"({{"use_default_mel_multiply_factor":false,"maybe_custom_mel_multiply_factor":0.5,"creator_is_banned":false,)"
      R"("creator_ip_address_creation":"10.0.0.1","creator_ip_address_last_update":"10.0.0.2",)"
      R"("user_deleted_at":null,"mod_deleted_at":null}}}})",
      ben, ann);
  EXPECT_EQ(json::write(must(get_tts_model_by_token(db, "TM:1", false))), expected);
  // Reading the JSON and writing it again must give the same text, so a record taken from a cache
  // equals the one that was put in.
  EXPECT_EQ(json::write(json::read<TtsModelRecord>(expected).value()), expected);
}

// Each row breaks one thing. A missing vocoder still gives a record, a missing creator hides the
// voice, a deleted voice needs the flag, and an unknown vocoder type fails the query.
TEST_F(TtsTest, FindsVoicesWithoutTheirVocoderButNotWithoutTheirCreator) {
  voice("TM:lost", {{"maybe_custom_vocoder_token", "VM:gone"}});
  voice("TM:deleted", {{"mod_deleted_at", "2024-05-01 12:00:00"}});
  voice("TM:orphan", {{"creator_user_token", "user_gone"}});
  voice("TM:odd", {{"maybe_default_pretrained_vocoder", "hifigan"}});
  auto lost = must(get_tts_model_by_token(db, "TM:lost", false));
  // The token comes from the voice itself, so the vocoder object exists even though its row
  // doesn't. The fields that the vocoder's row and its creator would fill become empty strings.
  EXPECT_EQ(json::write(lost->maybe_custom_vocoder),
            R"({"vocoder_token":"VM:gone","vocoder_title":"","creator_user_token":"","creator_username":"",)"
            R"("creator_display_name":"","creator_gravatar_hash":""})");
  EXPECT_FALSE(must(get_tts_model_by_token(db, "TM:deleted", false)));
  auto deleted = must(get_tts_model_by_token(db, "TM:deleted", true));
  EXPECT_TRUE(deleted->maybe_moderator_fields->mod_deleted_at);
  // This voice names no vocoder, so the whole object is absent, unlike the half-empty one of
  // TM:lost.
  EXPECT_FALSE(deleted->maybe_custom_vocoder);
  // Deleted voices are allowed here, so it's the missing creator that hides this one.
  EXPECT_FALSE(must(get_tts_model_by_token(db, "TM:orphan", true)));
  // There is no must here because the Result itself has to be an error: "hifigan" can't be read as
  // a VocoderType.
  EXPECT_FALSE(get_tts_model_by_token(db, "TM:odd", true));
}

TEST_F(TtsTest, VoicesAreEditedByTheirCreatorAndByStaff) {
  // TM:2 is never edited. It shows that the updates touch only the voice with the given token.
  voice("TM:2");
  voice("TM:1");
  TtsModelDetails details{.maybe_default_pretrained_vocoder = pretrained::VocoderType::WaveGlow,
                          .title = "New",
                          .description_markdown = "d",
                          .description_rendered_html = "h",
                          .ietf_language_tag = "es-MX",
                          .ietf_primary_language_subtag = "es",
                          .creator_set_visibility = Visibility::Hidden};
  must(edit_tts_model_details(db, "TM:1", details, "10.0.0.2"));
  auto edited = must(get_tts_model_by_token(db, "TM:1", false));
  EXPECT_EQ(edited->title, "New");
  EXPECT_EQ(edited->maybe_default_pretrained_vocoder, pretrained::VocoderType::WaveGlow);
  EXPECT_EQ(edited->creator_set_visibility, Visibility::Hidden);
  EXPECT_EQ(edited->maybe_moderator_fields->creator_ip_address_last_update, "10.0.0.2");

  // The second edit goes through the moderator function and leaves two fields empty. The stored
  // values below show that an empty description or vocoder keeps the old one, "d" and "waveglow",
  // instead of clearing it.
  details.title = "Newer";
  details.description_markdown = std::nullopt;
  details.maybe_default_pretrained_vocoder = std::nullopt;
  must(edit_tts_model_details_as_mod(db, "TM:1", details, UserToken("user_mod")));
  // Both moderator functions store who made the change, and the later call wins: user_admin
  // replaces user_mod.
  must(edit_tts_model_moderator_details(
      db, "TM:1", {.is_locked_from_use = true, .maybe_mod_comments = "rude", .maybe_custom_mel_multiply_factor = 1.5},
      UserToken("user_admin")));
  // CONCAT_WS skips NULL, so COALESCE writes a "-" where a missing value should stay visible. The
  // IF drops the description of the untouched voice, whatever that column holds by default.
  auto stored = must(Transactor(db).fetch_all<std::string>(R"(
      SELECT CONCAT_WS(' ', title, COALESCE(maybe_mod_user_token, '-'), COALESCE(maybe_mod_comments, '-'),
                       is_locked_from_use, version, IF(title = 'Newer', description_markdown, NULL),
                       maybe_default_pretrained_vocoder)
      FROM tts_models
      ORDER BY token)"));
  // The version of TM:1 is 3 after three edits, one by the creator's function and two by the
  // moderators' functions. TM:2 still has version 0.
  EXPECT_THAT(stored, ElementsAre("Newer user_admin rude 1 3 d waveglow", "TM:2 - - 0 0"));
  EXPECT_EQ(must(get_tts_model_by_token(db, "TM:1", false))->maybe_moderator_fields->maybe_custom_mel_multiply_factor,
            1.5);
}

// Covers the filters of the list, by lock, deletion and creator name, and the wrapper that gives
// old voices and new model weights the same accessors.
TEST_F(TtsTest, ListLeavesOutLockedAndDeletedVoices) {
  // A private voice is still listed, and carries its visibility so that the caller can decide. The
  // 2 must be read as true.
  voice("TM:1", {{"creator_set_visibility", "private"}, {"is_front_page_featured", 2}});
  voice("TM:locked", {{"is_locked_from_use", true}});
  voice("TM:deleted", {{"user_deleted_at", "2024-05-01 12:00:00"}});
  auto voices = must(list_tts_models(db));
  ASSERT_EQ(voices.size(), 1);
  EXPECT_EQ(voices[0].model_token, "TM:1");
  EXPECT_EQ(voices[0].creator_username, "ann");
  EXPECT_EQ(voices[0].creator_set_visibility, Visibility::Private);
  EXPECT_TRUE(voices[0].is_front_page_featured);
  // The title of the older voice equals its token because voice() fills it in that way, hence
  // "TM:1" twice in the joined text.
  TtsModelForListMigrationWrapper older(voices[0]),
      newer(ModelWeightForTts{.token = ModelWeightToken("weight_1"), .title = "New"});
  EXPECT_EQ(older.token() + older.title() + newer.token() + newer.title(), "TM:1TM:1weight_1New");

  voice("TM:bens", {{"creator_user_token", make_user(db, {.username = "ben"})}});
  // Four voices exist by now. The default call would list TM:1 and TM:bens, and passing true adds
  // one of the two that were left out, which makes three. Two of those are ann's.
  EXPECT_EQ(must(list_tts_models(db, std::nullopt, true)).size(), 3);
  EXPECT_EQ(must(list_tts_models(db, "ann", true)).size(), 2);
  EXPECT_THAT(must(list_tts_models(db, "ann")),
              ElementsAre(testing::Field(&TtsModelRecordForList::model_token, "TM:1")));
  // Has no WHERE, so it changes all the voices. An unknown visibility is read as Public and
  // doesn't fail the list.
  must(Transactor(db).execute("UPDATE tts_models SET creator_set_visibility = 'odd'"));
  EXPECT_EQ(must(list_tts_models(db, "ann"))[0].creator_set_visibility, Visibility::Public);
}

// Checks the limits per language and window, and which scores are ignored. English gets up to 20
// voices per window and Spanish 10, while Russian voices aren't returned at all.
TEST_F(TtsTest, TheBestOfEachLanguageAndWindowAreTrending) {
  auto score = [&](const std::string& model, const char* window, int value, const char* type = "tts") {
    db.insert("trending_model_analytics",
              {{"model_token", model}, {"model_type", type}, {"window_name", window}, {"numeric_value", value}});
  };
  // Makes 25 voices per language, more than either limit, with the loop index as the score (0 to
  // 24). They are all locked, so the test also shows that locked voices can trend.
  for (const char* language : {"en", "es", "ru"})
    for (int i = 0; i < 25; ++i) {
      auto token = fmt::format("TM:{}{}", language, i);
      voice(token, {{"ietf_primary_language_subtag", language}, {"is_locked_from_use", true}});
      score(token, "all_time", i);
    }
  // Of the scores for last_3_days only this one may survive. The next has another model type, and
  // TM:none has no voice.
  score("TM:en3", "last_3_days", 7);
  score("TM:en4", "last_3_days", 8, "w2l");
  score("TM:none", "last_3_days", 9);
  // These three score 10, more than the 7 of TM:en3, so they would show up in the result if the
  // filter on visibility or deletion let them through.
  for (auto [token, column, value] : {std::tuple("TM:private", "creator_set_visibility", "private"),
                                      {"TM:hidden", "creator_set_visibility", "hidden"},
                                      {"TM:deleted", "user_deleted_at", "2024-05-01"}}) {
    voice(token, {{"ietf_primary_language_subtag", "en"}, {column, value}});
    score(token, "last_3_days", 10);
  }
  // Groups the scores under keys such as "en all_time", so that the size of each group can be
  // checked without relying on the order of the groups.
  std::map<std::string, std::vector<int64_t>> values;
  for (const auto& model : must(list_trending_tts_models(db)))
    values[fmt::format("{} {}", model.ietf_primary_language_subtag, model.window_name)].push_back(model.numeric_value);
  EXPECT_THAT(values,
              UnorderedElementsAre(Pair("en all_time", testing::SizeIs(20)), Pair("en last_3_days", ElementsAre(7)),
                                   Pair("es all_time", testing::SizeIs(10))));
  // The ten best of the scores 0 to 24 are 15 to 24, so the lowest one kept is 15. A query that
  // took any ten voices would most likely fail here.
  EXPECT_EQ(std::ranges::min(values["es all_time"]), 15);
}

TEST_F(TtsTest, CategoryMapLeavesOutUnusableVoices) {
  for (const char* token : {"TM:1", "TM:2"}) voice(token);
  voice("TM:locked", {{"is_locked_from_use", true}});
  voice("TM:deleted", {{"mod_deleted_at", "2024-05-01 12:00:00"}});
  // Takes the extra columns by value and appends the two tokens to them, so a call can add
  // deleted_at without repeating the rest.
  auto assign = [&](const char* model, const char* category, Columns columns = {}) {
    columns.insert(columns.end(), {{"model_token", model}, {"category_token", category}});
    db.insert("tts_category_assignments", columns);
  };
  // Only TM:1 can be used: the others are locked, deleted or have no voice row.
  for (const char* token : {"TM:1", "TM:locked", "TM:deleted", "TM:none"}) assign(token, "CAT:a");
  assign("TM:1", "CAT:b");
  // TM:2 is a usable voice, but its only assignment is deleted. It must be absent from the map,
  // not present with an empty list.
  assign("TM:2", "CAT:a", {{"deleted_at", "2024-05-01 12:00:00"}});
  EXPECT_THAT(must(fetch_and_build_tts_model_category_map(db)),
              UnorderedElementsAre(Pair("TM:1", ElementsAre("CAT:a", "CAT:b"))));
}

// ---- results and jobs ----

TEST_F(TtsTest, ResultsNameTheirCreatorAndVoice) {
  // A ban flag of 2 must be read as true. The voice is ben's and the result ann's, so swapped
  // joins would show in the names and ban flags below.
  auto ben = make_user(db, {.username = "ben", .columns = {{"is_banned", 2}}});
  voice("TM:1", {{"title", "A voice"}, {"creator_user_token", ben}});
  db.insert("tts_results", {{"token", "TR:1"},
                            {"model_token", "TM:1"},
                            {"maybe_pretrained_vocoder_used", "waveglow"},
                            {"raw_inference_text", "Hello"},
                            {"maybe_creator_user_token", ann},
                            {"creator_set_visibility", "hidden"},
                            {"generated_by_worker", "w"},
                            {"public_bucket_wav_audio_path", "/a.wav"},
                            {"file_size_bytes", 5},
                            {"duration_millis", 6}});
  // Points to a voice and a user that don't exist, and leaves out the worker. The visibility ends
  // in a space, so it doesn't match "hidden".
  db.insert("tts_results", {{"token", "TR:2"},
                            {"model_token", "TM:gone"},
                            {"maybe_creator_user_token", "user_gone"},
                            {"creator_set_visibility", "hidden "},
                            {"user_deleted_at", "2024-05-01 12:00:00"}});
  auto result = must(select_tts_result_by_token(db, "TR:1", false));
  ASSERT_TRUE(result);
  EXPECT_EQ(result->raw_inference_text, "Hello");
  EXPECT_EQ(result->tts_model_title, "A voice");
  EXPECT_EQ(result->maybe_pretrained_vocoder_used, pretrained::VocoderType::WaveGlow);
  EXPECT_EQ(result->maybe_creator_user_token, ann);
  EXPECT_FALSE(result->maybe_creator_is_banned);
  EXPECT_EQ(result->maybe_model_creator_username, "ben");
  EXPECT_TRUE(result->maybe_model_creator_is_banned);
  EXPECT_EQ(result->creator_set_visibility, Visibility::Hidden);
  EXPECT_EQ(result->generated_by_worker, "w");
  EXPECT_EQ(result->duration_millis, 6);

  EXPECT_FALSE(must(select_tts_result_by_token(db, "TR:2", false)));
  auto deleted = must(select_tts_result_by_token(db, "TR:2", true));
  ASSERT_TRUE(deleted);
  // A missing voice or user doesn't hide the result, but its fields are empty. That includes the
  // creator's token, although the row stores "user_gone".
  EXPECT_FALSE(deleted->tts_model_title || deleted->maybe_creator_user_token || deleted->maybe_creator_is_banned);
  // The value with the trailing space falls back to Public, and the missing worker is reported as
  // "unknown".
  EXPECT_EQ(deleted->creator_set_visibility, Visibility::Public);
  EXPECT_EQ(deleted->generated_by_worker, "unknown");

  // Both edits name TR:2, so TR:1 has to stay hidden.
  must(edit_tts_result_as_creator(db, "TR:2", Visibility::Public, "10.0.0.2"));
  must(edit_tts_result_as_mod(db, "TR:2", Visibility::Public, UserToken("user_mod")));
  EXPECT_EQ(must(select_tts_result_by_token(db, "TR:1", false))->creator_set_visibility, Visibility::Hidden);
}

TEST_F(TtsTest, SpeechJobsAreCountedAndKilled) {
  // Puts the four counts into one string: pending, pending with a priority other than 0, pending
  // with a priority above 1, and failed attempts. The age is read separately because it depends on
  // the clock.
  auto counted = [&] {
    auto found = must(get_pending_speech_synth_job_detailed_stats(db));
    return fmt::format("{} {} {} {}", found.pending_count, found.pending_priority_nonzero_count,
                       found.pending_priority_gt_one_count, found.attempt_failed_count);
  };
  auto age_of_first = [&] { return must(get_pending_speech_synth_job_detailed_stats(db)).seconds_since_first; };
  auto job = [&](const char* status, int priority, std::chrono::minutes age) {
    db.insert("speech_synth_jobs", {{"status", status}, {"priority_level", priority}, {"created_at", utc_now() - age}});
  };
  // An empty table must give zeros, including the age, where there is no first job to measure.
  EXPECT_EQ(counted(), "0 0 0 0");
  EXPECT_EQ(age_of_first(), 0);
  // Has the highest priority and a high age, but is already started, so it must not affect any of
  // the numbers.
  job("started", 5, 9min);
  job("pending", 0, 2min);
  job("pending", 1, 3min);
  job("pending", 2, 1min);
  job("attempt_failed", 0, 9min);
  // The pending jobs have priorities 0, 1 and 2: three in all, two that aren't 0 and one above 1.
  EXPECT_EQ(counted(), "3 2 1 1");
  // The expected age is that of the first pending job inserted, 2 minutes, and not that of the
  // oldest one at 3 minutes. The 30 seconds above it leave room for a slow run.
  EXPECT_THAT(age_of_first(), testing::AllOf(testing::Ge(120), testing::Lt(150)));
  // The three actions widen step by step: first the pending job of priority 0, then the other
  // pending jobs, then the failed one.
  must(kill_speech_synth_jobs(db, KillAction::ZeroPriorityPending));
  EXPECT_EQ(counted(), "2 2 1 1");
  must(kill_speech_synth_jobs(db, KillAction::AllPending));
  EXPECT_EQ(counted(), "0 0 0 1");
  must(kill_speech_synth_jobs(db, KillAction::AllPendingAndFailed));
  EXPECT_EQ(counted(), "0 0 0 0");
  // No action may touch a job that has started.
  EXPECT_EQ(must(Transactor(db).fetch_one<int>("SELECT COUNT(*) FROM speech_synth_jobs WHERE status = 'started'")), 1);
}

// The token that a finished job stores as on_success_result_token is returned as
// maybe_model_token. The second job makes sure that the lookup filters by token.
TEST_F(TtsTest, UploadJobsNameTheNewVoice) {
  db.insert("tts_model_upload_jobs", {{"token", "JUP:other"}});
  db.insert(
      "tts_model_upload_jobs",
      {{"token", "JUP:1"}, {"status", "complete_success"}, {"attempt_count", 2}, {"on_success_result_token", "TM:1"}});
  auto job = must(get_tts_model_upload_job_status(db, "JUP:1"));
  ASSERT_TRUE(job);
  EXPECT_EQ(job->status, "complete_success");
  EXPECT_EQ(job->attempt_count, 2);
  EXPECT_EQ(job->maybe_model_token, "TM:1");
  EXPECT_FALSE(must(get_tts_model_upload_job_status(db, "")));
}

}  // namespace
}  // namespace mysql_queries
