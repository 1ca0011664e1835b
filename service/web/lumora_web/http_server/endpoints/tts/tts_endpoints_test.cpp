#include <boost/json.hpp>

#include "service/web/lumora_web/http_server/common_responses/cover_images.h"
#include "service/web/lumora_web/testing/two_users_test.h"
#include "tests/testing/stand_in.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::MatchesRegex;

namespace {

class Voices : public TwoUsersTest {
 protected:
  // Inserts the voice "TM:NAME", which is public and belongs to ann unless the columns say otherwise.
  void voice(std::string_view name, Columns columns = {}) {
    // Columns given by the caller win over these defaults. voice("a") makes the token "TM:a" and
    // the title "a".
    server.db.insert("tts_models", with_defaults(std::move(columns), {{"token", fmt::format("TM:{}", name)},
                                                                      {"title", name},
                                                                      {"tts_model_type", "vits"},
                                                                      {"ietf_language_tag", "en-GB"},
                                                                      {"ietf_primary_language_subtag", "en"},
                                                                      {"creator_user_token", ann},
                                                                      {"creator_set_visibility", "public"}}));
  }
  // The link to the older voice is maybe_migration_old_model_token. The stored type "tt2" shows up
  // in replies as "tacotron2".
  void weight_that_replaces(std::string_view older_token) {
    server.db.insert("model_weights", {{"token", "weight_1"},
                                       {"title", "Newer"},
                                       {"weights_type", "tt2"},
                                       {"weights_category", "text_to_speech"},
                                       {"creator_user_token", ann},
                                       {"creator_set_visibility", "public"},
                                       {"maybe_migration_old_model_token", older_token}});
  }
  // Returns the body of a success, or else the status and the message.
  std::string tts(const std::string& path, const http::Headers& who = {}, const std::string& body = {}) {
    // An empty body means GET, so a POST without fields has to pass "{}".
    return ask_at(body.empty() ? "GET" : "POST", "/tts/" + path, who, body);
  }
  // Tokens that start with "TM:" are looked up among the voices, others among the results.
  // JSON_ARRAY packs the columns into one string, so a single comparison covers several values and
  // tells null from an empty text.
  std::string stored(std::string_view token, std::string_view columns) {
    auto table = token.starts_with("TM:") ? "tts_models" : "tts_results";
    return must(Transactor(server.db).fetch_one<std::string>(
        fmt::format("SELECT JSON_ARRAY({}) FROM {} WHERE token = ?", columns, table), token));
  }
  // Keeps order and repetitions, as in "Voice 1;voice 2;", so one comparison checks sorting,
  // filtering and duplicates. A reply that is just a status, such as "500", has no models and
  // makes the lookup throw.
  static std::string titles(const std::string& reply) {
    std::string all;
    auto list = boost::json::parse(reply);
    for (const auto& model : list.at("models").as_array()) all += std::string(model.at("title").as_string()) + ";";
    return all;
  }
  // Takes a copy, so the shared headers of the fixture stay without the address.
  static http::Headers from_address(http::Headers who) {
    who.add("X-Forwarded-For", "10.1.2.3");
    return who;
  }

  // Must stay above as_moderator, because members are initialized in the order of declaration and
  // that one signs this user in.
  const UserToken moderator = make_user(server.db, {.username = "mo", .role = "mod"});
  const http::Headers as_moderator = server.signed_in(moderator);
  const std::string success = R"({"success":true})";
  // Fixed times let whole replies be compared as text.
  const Columns at_noon = {{"created_at", "2022-12-31 12:00:00"}, {"updated_at", "2024-05-02 12:00:00"}};
};

// ---- One voice ----

TEST_F(Voices, OneIsShownAndThenComesFromTheCache) {
  // The stored pipeline "spanish_v2" goes out under another name, which depends on the viewer:
  // "legacy_murmela" for strangers, "legacy_murmela_2" for the creator and for moderators.
  voice("a", with_defaults({{"title", "A Voice"},
                            {"text_pipeline_type", "spanish_v2"},
                            {"text_preprocessing_algorithm", "plain"},
                            {"maybe_default_pretrained_vocoder", "waveglow"},
                            {"description_markdown", "*hi*"},
                            {"description_rendered_html", "<em>hi</em>"},
                            {"is_twitch_featured", true},
                            {"is_locked_from_use", true},
                            {"user_ratings_positive_count", 1},
                            {"user_ratings_negative_count", 2},
                            {"user_ratings_total_count", 3}},
                           at_noon));
  // Computed from the username as the reply's avatar should be, so the expected text needs no
  // fixed indexes.
  auto avatar = default_avatar_from_username("ann");
  auto expected = fmt::format(
      R"({{"success":true,"model":{{"model_token":"TM:a","tts_model_type":"vits","text_pipeline_type":"legacy_murmela",)"
      R"("text_pipeline_type_guess":"legacy_murmela","text_preprocessing_algorithm":"plain",)"
      R"("maybe_custom_vocoder":null,"maybe_default_pretrained_vocoder":"waveglow","creator_user_token":"user_ann",)"
      R"("creator_username":"ann","creator_display_name":"Ms ann","creator_gravatar_hash":"hash_ann",)"
      R"("creator_default_avatar_index":{},"creator_default_avatar_color_index":{},"title":"A Voice",)"
      R"("description_markdown":"*hi*","description_rendered_html":"<em>hi</em>","ietf_language_tag":"en-GB",)"
      R"("ietf_primary_language_subtag":"en","is_front_page_featured":false,"is_twitch_featured":true,)"
      R"("maybe_suggested_unique_bot_command":null,)"
      R"("user_ratings":{{"positive_count":1,"negative_count":2,"total_count":3}},"creator_set_visibility":"public",)"
      R"("is_locked_from_use":true,"is_locked_from_user_modification":false,)"
      R"("maybe_migration_new_model_weights_token":null,"maybe_url_slug":"a-voice",)"
      R"("created_at":"2022-12-31T12:00:00Z","updated_at":"2024-05-02T12:00:00Z","maybe_moderator_fields":null}}}})",
      avatar.image_index, avatar.color_index);
  // This first request also fills the cache, which the requests after the DELETE rely on.
  EXPECT_EQ(tts("model/TM:a"), expected);
  // With the row gone, only the cache can still supply the voice.
  must(Transactor(server.db).execute("DELETE FROM tts_models"));
  EXPECT_EQ(tts("model/TM:a", as_ben), expected);
  // These replies come from the same cached entry as the stranger's, so the name of the pipeline
  // must be chosen after the cache is read.
  for (const auto& who : {as_ann, as_moderator})
    EXPECT_THAT(tts("model/TM:a", who), HasSubstr(R"("text_pipeline_type":"legacy_murmela_2")"));

  // An entry that lacks the model's fields must not be served or fail the request. As the row is
  // deleted too, the answer is 404.
  must(server.state->redis.command("SET", "_c:get_tts_inf1:TM:a", "{}"));
  EXPECT_EQ(tts("model/TM:a"), "404");
  // Points the cache at a port where no Redis is expected to listen; the voice must then come from
  // the database.
  server.state->redis_cache = RedisTtlCache(redis::Pool({.url = "redis://127.0.0.1:1"}), std::chrono::seconds(60));
  // The token "TM:a" can be inserted again because the earlier row was deleted. A pipeline that
  // isn't recognized is shown as null, next to a guess.
  voice("a", {{"text_pipeline_type", "unheard_of"}});
  EXPECT_THAT(tts("model/TM:a"), HasSubstr(R"("text_pipeline_type":null,"text_pipeline_type_guess":"english_v1")"));
}

TEST_F(Voices, ADeletedOneThatStaffSeeIsNotCached) {
  voice("a", {{"mod_deleted_at", "2024-05-01 12:00:00"}});
  // The moderator has to ask first: if this reply were cached, the creator's request after it
  // would get the deleted voice instead of 404.
  EXPECT_THAT(tts("model/TM:a", as_moderator), HasSubstr("TM:a"));
  EXPECT_EQ(tts("model/TM:a", as_ann), "404");
}

TEST_F(Voices, ModelWeightsReplaceThemIfAFlagIsSet) {
  voice("a");
  weight_that_replaces("TM:a");
  // Without the flag, the token of a weight isn't accepted here.
  EXPECT_EQ(tts("model/weight_1"), "404");
  server.state->feature_flags.switch_tts_to_model_weights = true;
  // Old and new token lead to the same weight. "TM:a" comes twice, so that a repeated request is
  // covered as well.
  for (std::string token : {"TM:a", "weight_1", "TM:a"})
    EXPECT_THAT(tts("model/" + token), AllOf(HasSubstr(R"("model_token":"weight_1","tts_model_type":"tacotron2")"),
                                             HasSubstr(R"("text_preprocessing_algorithm":"basic")"),
                                             HasSubstr(R"("description_rendered_html":"","ietf_language_tag":"en",)"),
                                             HasSubstr(R"("maybe_migration_new_model_weights_token":"weight_1")")));
  // The row of "TM:a" still exists, yet the list has only the weight that replaces it.
  EXPECT_EQ(titles(tts("list")), "Newer;");
  // With the flag set, even a moderator can't edit or delete the old voice. The signed-out delete
  // gets 500 and not 401, so this refusal comes before the check of the session.
  EXPECT_EQ(tts("model/TM:a/edit", as_moderator, "{}"), "500");
  EXPECT_EQ(tts("model/TM:a/delete", signed_out, "[true,null]"), "500");
}

// ---- Changes ----

TEST_F(Voices, AnEditResetsMissingFieldsExceptTheTexts) {
  voice("a");
  // Loads the voice into the cache, so that the request after the edit can show that the old entry
  // was dropped.
  tts("model/TM:a");
  constexpr auto columns =
      "title, description_rendered_html, creator_set_visibility, text_pipeline_type, maybe_custom_vocoder_token, "
      "maybe_default_pretrained_vocoder, ietf_language_tag, ietf_primary_language_subtag, is_locked_from_use, "
      "creator_ip_address_last_update, maybe_mod_user_token, version";
  // The creator's edit trims the title and the markdown, renders the latter to HTML and turns
  // "es-mx" into "es-MX" with the primary subtag "es". Her is_locked_from_use is ignored: the
  // column stays 0.
  EXPECT_EQ(tts("model/TM:a/edit", from_address(as_ann), R"({"title":" New ","description_markdown":" *hi* ",
      "creator_set_visibility":"hidden","text_pipeline_type":"legacy_murmela_2","maybe_custom_vocoder_token":"VM:1",
      "maybe_default_pretrained_vocoder":"waveglow","ietf_language_tag":"es-mx","is_locked_from_use":true})"),
            success);
  EXPECT_EQ(stored("TM:a", columns), R"(["New", "<p><em>hi</em></p>\n", "hidden", "spanish_v2", "VM:1", "waveglow", )"
                                     R"("es-MX", "es", 0, "10.1.2.3", null, 1])");
  EXPECT_THAT(tts("model/TM:a"), HasSubstr(R"("title":"New")")) << "not from the cache";

  EXPECT_EQ(tts("model/TM:a/edit", as_ann, R"({"title":"wetback"})"), "400 title contains slurs");
  EXPECT_EQ(tts("model/TM:a/edit", as_ann, R"({"description_markdown":"wetback"})"), "400 description contains slurs");
  // Visibility names are case-sensitive.
  EXPECT_EQ(tts("model/TM:a/edit", as_ann, R"({"creator_set_visibility":"Public"})"), "400 bad record visibility");
  for (const auto& who : {as_ben, signed_out}) EXPECT_EQ(tts("model/TM:a/edit", who, "{}"), "401");
  EXPECT_EQ(tts("model/TM:b/edit", as_ann, "{}"), "404");

  // Title and description are missing here and keep their values, as does the pretrained vocoder.
  // Visibility falls back to "public", while the pipeline and the custom vocoder become null. The
  // unsupported language "tlh" becomes "en-US". A moderator may set the lock, and is recorded in
  // maybe_mod_user_token while the creator's address stays. The version goes from 1 to 3, although
  // only one more edit succeeded.
  EXPECT_EQ(tts("model/TM:a/edit", as_moderator, R"({"ietf_language_tag":"tlh","is_locked_from_use":true})"), success);
  EXPECT_EQ(stored("TM:a", columns), R"(["New", "<p><em>hi</em></p>\n", "public", null, null, "waveglow", )"
                                     R"("en-US", "en", 1, "10.1.2.3", "user_mo", 3])");
  EXPECT_EQ(tts("model/TM:a/edit", as_ann, "{}"), "401") << "locked";
}

TEST_F(Voices, AModeratorsEditIsSavedWholeOrNotAtAll) {
  voice("a");
  // Returns the reply and the stored columns joined without a separator, so a failure reads like
  // 500["b", "bob2"].
  auto set_command = [&](const std::string& command, std::string_view title) {
    auto body = fmt::format(R"({{"title":"{}","maybe_suggested_unique_bot_command":"{}"}})", title, command);
    auto reply = tts("model/TM:a/edit", as_moderator, body);
    return reply + stored("TM:a", "title, maybe_suggested_unique_bot_command");
  };
  // The command is trimmed and put in lower case before it is stored.
  EXPECT_EQ(set_command(" Bob2 ", "b"), success + R"(["b", "bob2"])");
  // A command of 300 characters can't be saved. The title "c" from the same request must not be
  // saved either, so the row keeps "b" and "bob2".
  EXPECT_EQ(set_command(std::string(300, 'x'), "c"), R"(500["b", "bob2"])");
  // A command with a space inside is no error: it is stored as null, and the title is saved.
  EXPECT_EQ(set_command("two words", "d"), success + R"(["d", null])");
}

TEST_F(Voices, DeletionsByTheCreatorAndByModeratorsAreSeparate) {
  voice("a");
  voice("locked", {{"is_locked_from_user_modification", true}});
  voice("own", {{"creator_user_token", moderator}});
  // On success, returns who has deleted the voice: the first slot holds the creator's address if
  // user_deleted_at is set, the second the moderator's token if mod_deleted_at is set. An empty
  // slot means no such deletion, so ["", "user_mo"] was deleted by a moderator only.
  auto set = [&](const std::string& token, const http::Headers& who, const std::string& body) {
    auto reply = tts("model/" + token + "/delete", from_address(who), body);
    if (reply != success) return reply;
    return stored(
        token, "IF(user_deleted_at, creator_ip_address_last_update, ''), IF(mod_deleted_at, maybe_mod_user_token, '')");
  };
  for (const auto& who : {as_ben, signed_out}) EXPECT_EQ(set("TM:a", who, R"({"set_delete":true})"), "401");
  // The lock on modification stops even the creator, whatever the value of set_delete.
  EXPECT_EQ(set("TM:locked", as_ann, R"({"set_delete":false})"), "401");
  // Fills the cache before the deletion; otherwise the 404 below would prove nothing about it.
  EXPECT_THAT(tts("model/TM:a", as_ann), HasSubstr("TM:a"));
  // An ordinary user's as_mod is ignored, so this counts as the creator's own deletion.
  EXPECT_EQ(set("TM:a", as_ann, R"({"set_delete":true,"as_mod":true})"), R"(["10.1.2.3", ""])");
  EXPECT_EQ(tts("model/TM:a", as_ann), "404") << "not from the cache";
  // Once deleted, the voice is not found for its creator, who therefore can't restore it.
  EXPECT_EQ(set("TM:a", as_ann, R"({"set_delete":false})"), "404");
  // On another user's voice, a moderator acts as a moderator even with as_mod false. Both
  // deletions are now in force.
  EXPECT_EQ(set("TM:a", as_moderator, R"({"set_delete":true,"as_mod":false})"), R"(["10.1.2.3", "user_mo"])");
  // Lifts the moderator's deletion only; the creator's stays.
  EXPECT_EQ(set("TM:a", as_moderator, R"({"set_delete":false})"), R"(["10.1.2.3", ""])");
  // On a moderator's own voice as_mod does decide: when it is missing, the deletion counts as a
  // moderator's, and when it is false, as the creator's. The last two steps set and lift the
  // creator's mark while the moderator's stays.
  EXPECT_EQ(set("TM:own", as_moderator, R"({"set_delete":true})"), R"(["", "user_mo"])");
  EXPECT_EQ(set("TM:own", as_moderator, R"({"set_delete":true,"as_mod":false})"), R"(["10.1.2.3", "user_mo"])");
  EXPECT_EQ(set("TM:own", as_moderator, R"({"set_delete":false,"as_mod":false})"), R"(["", "user_mo"])");
}

TEST_F(Voices, TheVisibilityOfAResultCanBeChanged) {
  Columns usual = {{"creator_set_visibility", "hidden"}, {"creator_ip_address", "old"}};
  server.db.insert("tts_results", with_defaults({{"token", "TR:a"}, {"maybe_creator_user_token", ann}}, usual));
  // This result has no creator and is already deleted, so only staff can still reach it.
  server.db.insert("tts_results", with_defaults({{"token", "TR:gone"}, {"user_deleted_at", "2024-05-01"}}, usual));
  auto edit = [&](const std::string& token, const http::Headers& who, const std::string& body) {
    auto reply = tts("result/" + token + "/edit", from_address(who), body);
    return reply == success ? stored(token, "creator_set_visibility, creator_ip_address, maybe_mod_user_token") : reply;
  };
  for (const auto& who : {as_ben, signed_out}) EXPECT_EQ(edit("TR:a", who, "{}"), "401");
  // A JSON array gives the fields by position, so "secret" is read as the visibility.
  EXPECT_EQ(edit("TR:a", as_ann, R"(["secret"])"), "400 bad record visibility");
  // A missing visibility means "public", even though the result was "hidden" before.
  EXPECT_EQ(edit("TR:a", as_ann, "{}"), R"(["public", "10.1.2.3", null])");
  EXPECT_EQ(edit("TR:gone", as_ann, "{}"), "404");
  // A moderator's edit reaches the deleted result, records the moderator and leaves the creator's
  // address "old".
  EXPECT_EQ(edit("TR:gone", as_moderator, R"(["private"])"), R"(["private", "old", "user_mo"])");
}

// ---- Many voices ----

TEST_F(Voices, AllAreListedInNaturalOrderFromOneCachedList) {
  // Inserted out of order on purpose. In plain byte order "Voice 10" would come before "voice 2";
  // natural order ignores case and compares 2 with 10 as numbers.
  voice("Voice 10");
  voice("voice 2", {{"creator_set_visibility", "hidden"}});
  voice("a", with_defaults({{"title", "Voice 1"},
                            {"is_front_page_featured", true},
                            {"is_twitch_featured", true},
                            {"user_ratings_total_count", 3}},
                           at_noon));
  voice("locked", {{"is_locked_from_use", true}});
  server.db.insert("model_categories", {{"token", "CAT:1"}, {"model_type", "tts"}, {"is_mod_approved", true}});
  server.db.insert("tts_category_assignments", {{"model_token", "TM:a"}, {"category_token", "CAT:1"}});
  // The list differs from the page of one voice: the stored type "vits" is shown as "tacotron2",
  // and is_twitch_featured is false although the column is true. Only the start is compared, as
  // other voices follow.
  EXPECT_THAT(
      tts("list"),
      testing::StartsWith(
          R"({"success":true,"models":[{"model_token":"TM:a","tts_model_type":"tacotron2",)"
          R"("creator_user_token":"user_ann","creator_username":"ann","creator_display_name":"Ms ann",)"
          R"("creator_gravatar_hash":"hash_ann","title":"Voice 1","ietf_language_tag":"en-GB",)"
          R"("ietf_primary_language_subtag":"en","is_front_page_featured":true,"is_twitch_featured":false,)"
          R"("maybe_suggested_unique_bot_command":null,"creator_set_visibility":"public",)"
          R"("user_ratings":{"positive_count":0,"negative_count":0,"total_count":3},"category_tokens":["CAT:1"],)"
          R"("created_at":"2022-12-31T12:00:00Z","updated_at":"2024-05-02T12:00:00Z"},)"));
  // Added after the first request, so its absence from the replies below shows that they use the
  // cached list.
  voice("too late");
  // The hidden "voice 2" is listed for its creator but not for a moderator, though both replies
  // come from one cached list. The filter must therefore run after the cache is read.
  EXPECT_EQ(titles(tts("list", as_ann)), "Voice 1;voice 2;Voice 10;");
  EXPECT_EQ(titles(tts("list", as_moderator)), "Voice 1;Voice 10;");

  server.state->feature_flags.disable_tts_model_list_endpoint = true;
  // Asked directly, because tts() would leave out the body of a failure. The 429 still carries an
  // empty list in the usual form.
  auto busy = server.ask("GET", "/tts/list");
  EXPECT_EQ(fmt::format("{} {}", busy.status, busy.body), R"(429 {"success":true,"models":[]})");
}

TEST_F(Voices, ASearchFindsEachOnceAndHidesPrivateOnes) {
  // Builds one hit as the index returns it. {0} fills both token and title, and doubled braces
  // stand for single ones.
  auto hit = [](std::string_view name, std::string_view visibility) {
    return fmt::format(
        R"({{"_source":{{"token":"TM:{0}","title":"{0}","ietf_language_tag":"en-US","ietf_primary_language_subtag":"en",)"
        R"("creator_username":"ann","creator_display_name":"Ms ann","creator_user_token":"user_ann",)"
        R"("creator_set_visibility":"{1}","created_at":"2024-05-01T12:00:00Z","updated_at":"2024-05-02T12:00:00Z"}}}})",
        name, visibility);
  };
  StandIn index;
  server.state->elasticsearch = {index.url()};
  EXPECT_EQ(tts("search", {}, R"({"search_term":"bob"})"), "500");
  index.answer("POST", "/tts_model_v1/_search",
               {.body = fmt::format(R"({{"hits":{{"hits":[{},{},{}]}}}})", hit("a", "public"), hit("b", "private"),
                                    hit("a", "public"))});
  // A broken session cookie counts as signed out and isn't an error. Of the three hits, the second
  // "a" is dropped as a duplicate and "b" as private.
  EXPECT_EQ(
      tts("search", {{"Cookie", "session=broken"}}, R"({"search_term":"bob"})"),
      R"({"success":true,"models":[{"model_token":"TM:a","creator_user_token":"user_ann","creator_username":"ann",)"
      R"("creator_display_name":"Ms ann","title":"a","ietf_language_tag":"en-US",)"
      R"("ietf_primary_language_subtag":"en","creator_set_visibility":"public",)"
      R"("created_at":"2024-05-01T12:00:00Z","updated_at":"2024-05-02T12:00:00Z"}]})");
  // The creator also finds her own private voice.
  EXPECT_EQ(titles(tts("search", as_ann, R"({"search_term":"bob"})")), "a;b;");

  // The index may not know yet that a voice was made private or deleted.
  voice("a");
  // The changes build up on the one row, "TM:a", which is why the last one clears mod_deleted_at
  // first. "b" has no row, so the index is believed about it. A new title in the database doesn't
  // show, since titles come from the index, but visibility and deletion there take effect at once.
  // A deleted voice is hidden from its creator too.
  for (auto [change, others, own] : {std::tuple("title = 'other'", "a;", "a;b;"),
                                     {"creator_set_visibility = 'private'", "", "a;b;"},
                                     {"creator_set_visibility = 'hidden'", "", "a;b;"},
                                     {"creator_set_visibility = 'public', mod_deleted_at = NOW()", "", "b;"},
                                     {"mod_deleted_at = NULL, user_deleted_at = NOW()", "", "b;"}}) {
    must(Transactor(server.db).execute(fmt::format("UPDATE tts_models SET {}", change)));
    for (const auto& [who, expected] : {std::pair(signed_out, others), {as_ben, others}, {as_ann, own}})
      EXPECT_EQ(titles(tts("search", who, R"({"search_term":"bob"})")), expected) << change;
  }
  EXPECT_THAT(index.requests().back().body, HasSubstr("bob"));
}

// ---- Jobs ----

TEST_F(Voices, AnUploadShowsItsProgress) {
  server.db.insert(
      "tts_model_upload_jobs",
      with_defaults(
          {{"token", "job"}, {"status", "started"}, {"attempt_count", 2}, {"on_success_result_token", "TM:a"}},
          at_noon));
  // The extra status is kept in Redis under the job's token, apart from the job's row.
  must(server.state->redis.command("SET", "ttsDownloadExtraStatus:job", "unpacking"));
  EXPECT_EQ(tts("upload_model_job/job"),
            R"({"success":true,"state":{"job_token":"job","status":"started",)"
            R"("maybe_extra_status_description":"unpacking","attempt_count":2,"maybe_model_token":"TM:a",)"
            R"("created_at":"2022-12-31T12:00:00Z","updated_at":"2024-05-02T12:00:00Z"}})");
  // Turns the key into a list, which Redis refuses to read as a string. The DEL must come first,
  // as LPUSH fails on a key that holds a string. The job must still be shown, with null as its
  // extra status.
  must(server.state->redis.pipeline(
      {{"DEL", "ttsDownloadExtraStatus:job"}, {"LPUSH", "ttsDownloadExtraStatus:job", "x"}}));
  EXPECT_THAT(tts("upload_model_job/job"), HasSubstr(R"("maybe_extra_status_description":null)"));
  // An unknown upload job gives 500, whereas an unknown voice gives 404.
  EXPECT_EQ(tts("upload_model_job/other"), "500");
}

TEST_F(Voices, RetiredEndpointsLetOldClientsFinish) {
  // The body isn't JSON on purpose: old clients get their token whatever they send.
  for (auto path : {"/tts/inference", "/v1/tts/inference"})
    EXPECT_EQ(ask_at("POST", path, signed_out, "no JSON"),
              R"({"success":true,"inference_job_token":"synthetic_too_many_requests",)"
              R"("inference_job_token_type":"generic"})");
  EXPECT_THAT(tts("job/any"), AllOf(HasSubstr(R"("job_token":"any","status":"dead",)"),
                                    HasSubstr(R"("title":"Legacy TTS is retired","raw_inference_text":"",)")));
  EXPECT_EQ(tts("job/None"), "404");
  // The time changes with each request, so only its characters are checked.
  EXPECT_THAT(tts("queue_length"), MatchesRegex(R"(\{"success":true,"pending_job_count":0,"cache_time":"[-0-9T:]+",)"
                                                R"("refresh_interval_millis":1000000\})"));
  for (auto path : {"/user/ann/tts_models", "/user/ann/tts_results?limit=5"}) {
    auto gone = server.ask("GET", path);
    EXPECT_EQ(fmt::format("{} {}", gone.status, gone.body), "410 This endpoint has been removed.");
  }
  // The query is parsed before the fixed reply is made, so a bad limit still gets 400.
  EXPECT_EQ(server.ask("GET", "/user/ann/tts_results?limit=abc").status, 400);
}

}  // namespace
