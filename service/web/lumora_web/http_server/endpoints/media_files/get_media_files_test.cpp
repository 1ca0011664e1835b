/*
 * Tests the single file and batch endpoints through a test server with its own database. Each test
 * inserts rows, sends GET requests through the fixture's get, and compares the body or the status.
 * The first tests pin down whole replies, including key order; the later ones check who may see
 * deleted files, who is told the names of private or deleted sources, and how bad requests end.
 * Rows refer to each other by token, so the tokens in the inserts and in the expected text must be
 * changed together.
 */
#include <gmock/gmock.h>

#include "schema/database/mysql_queries/stored_credential.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/support.h"

namespace {

using testing::EndsWith;
using testing::HasSubstr;

// A new fixture is made for each test, so rows from one test are not there in the next and tokens
// such as m_1 can be used again.
class GetMediaFilesTest : public testing::Test {
 protected:
  // The expected URLs all begin with this host, so a change here changes each of them.
  GetMediaFilesTest() { server.state->media_host = {"https://cdn", true}; }

  // Adds the columns the tests share, so callers leave these three out. The hash "ab" fixes the
  // path: with the extension ".png" it becomes "/media/a/ab/ab.png", where the first folder is the
  // hash's first letter. Files therefore differ in path only by their extension.
  void insert_file(Columns columns) {
    columns.insert(columns.end(), {{"public_bucket_directory_hash", "ab"},
                                   {"created_at", "2024-05-01 12:00:00"},
                                   {"updated_at", "2024-05-02 12:00:00"}});
    make_media_file(server.db, std::move(columns));
  }
  // Gives the body for status 200 and otherwise the status as text, such as "404", so one string
  // comparison covers both outcomes.
  std::string get(const std::string& path, http::Headers headers = {}) {
    auto response = server.ask("GET", "/v1/media_files/" + path, std::move(headers));
    return response.status == 200 ? response.body : fmt::format("{}", response.status);
  }

  // Must stay above moderator, whose initialiser uses it: members are initialised in the order
  // they are declared.
  TestServer server;
  // Inserts the role before making the user who has it. The role's name is arbitrary; what the
  // handler looks at is the permission column. This runs for each test, even one that sends no
  // moderator request.
  const http::Headers moderator = [this] {
    server.db.insert("user_roles", {{"slug", "cleaner"}, {"can_delete_other_users_tts_results", true}});
    return server.signed_in(make_user(server.db, {.role = "cleaner"}));
  }();
};

// Fills in nearly all columns and joined tables, so that each part of the reply has a value that
// can be traced to one insert.
TEST_F(GetMediaFilesTest, ShowsAFileWithAllItsDetails) {
  make_user(server.db, {.username = "ann"});
  make_user(server.db, {.username = "ben"});
  // The style name and the upscaler flag come from this JSON: "sn" becomes maybe_style_name and
  // "up" becomes used_upscaler. There is no entry for the face detailer, so used_face_detailer is
  // expected to be false.
  server.db.insert("prompts", {{"token", "prompt_1"}, {"maybe_other_args", R"({"sn":"pixel_art","up":true})"}});
  // The three counts differ so that a mix-up shows: the reply has 1 positive rating and 3
  // bookmarks, and the 2 negative ratings appear nowhere.
  server.db.insert("entity_stats", {{"entity_type", "media_file"},
                                    {"entity_token", "m_1"},
                                    {"bookmark_count", 3},
                                    {"ratings_positive_count", 1},
                                    {"ratings_negative_count", 2}});
  server.db.insert("featured_items", {{"entity_type", "media_file"}, {"entity_token", "m_1"}});
  // Made by ben while the file is made by ann, so swapping the two creators in the reply would be
  // noticed.
  server.db.insert("model_weights", {{"token", "weight_1"},
                                     {"title", "Weight"},
                                     {"weights_type", "rvc_v2"},
                                     {"weights_category", "voice_conversion"},
                                     {"creator_user_token", "user_ben"},
                                     {"maybe_cover_image_media_file_token", "m_cover"}});
  // Needs a row of its own, because both the file and the model weight name their cover by token
  // and the reply shows its path.
  insert_file({{"token", "m_cover"}, {"maybe_public_bucket_extension", ".png"}});
  // The duration of 5,000,000,000 is above the unsigned 32-bit limit of 4,294,967,295, so it only
  // survives in a wider type. No rows exist for m_scene, m_portrait and m_driver, yet an anonymous
  // caller is still told their names. The file's own "private" setting does not stop it from being
  // fetched by token.
  insert_file({{"token", "m_1"},
               {"media_class", "dimensional"},
               {"media_type", "scene_ron"},
               {"maybe_engine_category", "scene"},
               {"maybe_animation_type", "rokoko"},
               {"maybe_batch_token", "batch_g_1"},
               {"maybe_scene_source_media_file_token", "m_scene"},
               {"maybe_style_transfer_source_media_file_token", "m_style"},
               {"maybe_title", "Title"},
               {"maybe_text_transcript", "Text"},
               {"maybe_origin_filename", "a.ron"},
               {"maybe_duration_millis", 5'000'000'000},
               {"maybe_creator_user_token", "user_ann"},
               {"creator_set_visibility", "private"},
               {"is_user_upload", true},
               {"maybe_prompt_token", "prompt_1"},
               {"maybe_cover_image_media_file_token", "m_cover"},
               {"maybe_origin_model_token", "weight_1"},
               {"extra_file_modification_info", R"({"L":{"p":"m_portrait","d":"m_driver"}})"},
               {"maybe_public_bucket_extension", ".scn.ron"}});
  // Fetched anonymously, so maybe_moderator_fields is null. The cover, a ".png", gets a thumbnail
  // template, while the ".scn.ron" file itself gets null and shows its extension as
  // maybe_engine_extension instead.
  EXPECT_EQ(get("file/m_1"), one_line(R"(
      {"success":true,"media_file":{"token":"m_1","media_class":"dimensional","media_type":"scene_ron",
      "maybe_engine_category":"scene","maybe_animation_type":"rokoko","maybe_engine_extension":".scn.ron",
      "maybe_batch_token":"batch_g_1","maybe_scene_source_media_file_token":"m_scene",
      "public_bucket_path":"/media/a/ab/ab.scn.ron","public_bucket_url":"https://cdn/media/a/ab/ab.scn.ron",
      "media_links":{"cdn_url":"https://cdn/media/a/ab/ab.scn.ron","maybe_thumbnail_template":null,
      "maybe_video_previews":null},"cover_image":{"maybe_cover_image_public_bucket_path":"/media/a/ab/ab.png",
      "maybe_cover_image_public_bucket_url":"https://cdn/media/a/ab/ab.png",
      "maybe_links":{"cdn_url":"https://cdn/media/a/ab/ab.png",
      "thumbnail_template":"https://cdn/cdn-cgi/image/width={WIDTH},quality=95/media/a/ab/ab.png"},
      "default_cover":{"image_index":12,"color_index":3}},"maybe_model_weight_info":{"weight_token":"weight_1",
      "weight_type":"rvc_v2","weight_category":"voice_conversion","title":"Weight",
      "maybe_cover_image_public_bucket_path":"/media/a/ab/ab.png","maybe_weight_creator":{"user_token":"user_ben",
      "username":"ben","display_name":"Ms ben","gravatar_hash":"hash_ben","default_avatar":{"image_index":10,
      "color_index":7}}},"maybe_creator_user":{"user_token":"user_ann","username":"ann","display_name":"Ms ann",
      "gravatar_hash":"hash_ann","default_avatar":{"image_index":24,"color_index":3}},
      "creator_set_visibility":"private","is_user_upload":true,"is_intermediate_system_file":false,
      "maybe_title":"Title","maybe_text_transcript":"Text",
      "maybe_live_portrait_details":{"source_media_file_token":"m_portrait","face_driver_media_file_token":"m_driver"},
      "maybe_style_name":"pixel_art","used_face_detailer":false,"used_upscaler":true,"maybe_prompt_token":"prompt_1",
      "maybe_original_filename":"a.ron","maybe_duration_millis":5000000000,"is_emulated_media_file":false,
      "is_featured":true,"stats":{"positive_rating_count":1,"bookmark_count":3},"created_at":"2024-05-01T12:00:00Z",
      "updated_at":"2024-05-02T12:00:00Z","maybe_moderator_fields":null}})"));
  // The moderator fields are the last key, so comparing the end of the body is enough. The style
  // transfer source m_style is shown here and not in the anonymous reply.
  EXPECT_THAT(get("file/m_1", moderator),
              EndsWith(R"("maybe_moderator_fields":{"maybe_style_transfer_source_media_file_token":"m_style"}}})"));
  // Four values give one file: the repeated m_1 is returned once, m_none is skipped without an
  // error, and "m_1,m_cover" is not split at the comma, or m_cover would be listed too. Batch
  // entries have fewer keys than the single reply: the scene source, the face detailer and
  // upscaler flags, is_featured and the moderator fields are left out.
  EXPECT_EQ(get("batch?tokens=m_1&tokens=m_1&tokens=m_none&tokens=m_1,m_cover"), one_line(R"(
      {"success":true,"media_files":[{"token":"m_1","media_class":"dimensional","media_type":"scene_ron",
      "maybe_engine_category":"scene","maybe_animation_type":"rokoko","maybe_engine_extension":".scn.ron",
      "maybe_batch_token":"batch_g_1","public_bucket_path":"/media/a/ab/ab.scn.ron",
      "public_bucket_url":"https://cdn/media/a/ab/ab.scn.ron",
      "media_links":{"cdn_url":"https://cdn/media/a/ab/ab.scn.ron","maybe_thumbnail_template":null,
      "maybe_video_previews":null},"cover_image":{"maybe_cover_image_public_bucket_path":"/media/a/ab/ab.png",
      "maybe_cover_image_public_bucket_url":"https://cdn/media/a/ab/ab.png",
      "maybe_links":{"cdn_url":"https://cdn/media/a/ab/ab.png",
      "thumbnail_template":"https://cdn/cdn-cgi/image/width={WIDTH},quality=95/media/a/ab/ab.png"},
      "default_cover":{"image_index":12,"color_index":3}},"maybe_model_weight_info":{"weight_token":"weight_1",
      "weight_type":"rvc_v2","weight_category":"voice_conversion","title":"Weight",
      "maybe_cover_image_public_bucket_path":"/media/a/ab/ab.png","maybe_weight_creator":{"user_token":"user_ben",
      "username":"ben","display_name":"Ms ben","gravatar_hash":"hash_ben","default_avatar":{"image_index":10,
      "color_index":7}}},"maybe_creator_user":{"user_token":"user_ann","username":"ann","display_name":"Ms ann",
      "gravatar_hash":"hash_ann","default_avatar":{"image_index":24,"color_index":3}},
      "creator_set_visibility":"private","is_user_upload":true,"is_intermediate_system_file":false,
      "maybe_title":"Title","maybe_text_transcript":"Text",
      "maybe_live_portrait_details":{"source_media_file_token":"m_portrait","face_driver_media_file_token":"m_driver"},
      "maybe_style_name":"pixel_art","maybe_prompt_token":"prompt_1","maybe_original_filename":"a.ron",
      "maybe_duration_millis":5000000000,"is_emulated_media_file":false,"stats":{"positive_rating_count":1,
      "bookmark_count":3},"created_at":"2024-05-01T12:00:00Z","updated_at":"2024-05-02T12:00:00Z"}]})"));
}

// The counterpart with few columns set: optional values must be written as null and not dropped,
// counts must be 0, and a file with no visibility given must read as public. The portrait JSON has
// "p" but no "d", and half a pair gives no maybe_live_portrait_details at all.
TEST_F(GetMediaFilesTest, ShowsAFileWithoutDetails) {
  insert_file({{"token", "m_1"},
               {"media_class", "video"},
               {"media_type", "mp4"},
               {"maybe_public_bucket_extension", ".mp4"},
               {"maybe_thumbnail_version", 2},
               {"extra_file_modification_info", R"({"L":{"p":"m_portrait"}})"}});
  // Preview addresses are the video's own address with an ending added, so "ab.mp4" gives
  // "ab.mp4-thumb.jpg", "ab.mp4-thumb.webp" and "ab.mp4-thumb.gif". The default cover is 12 and 3,
  // as for m_1 in the test above, though the two files differ in class and type.
  EXPECT_EQ(get("batch?tokens=m_1"), one_line(R"(
      {"success":true,"media_files":[{"token":"m_1","media_class":"video","media_type":"mp4",
      "maybe_engine_category":null,"maybe_animation_type":null,"maybe_engine_extension":null,"maybe_batch_token":null,
      "public_bucket_path":"/media/a/ab/ab.mp4","public_bucket_url":"https://cdn/media/a/ab/ab.mp4",
      "media_links":{"cdn_url":"https://cdn/media/a/ab/ab.mp4","maybe_thumbnail_template":null,
      "maybe_video_previews":{"still":"https://cdn/media/a/ab/ab.mp4-thumb.jpg",
      "animated":"https://cdn/media/a/ab/ab.mp4-thumb.webp",
      "still_thumbnail_template":"https://cdn/cdn-cgi/image/width={WIDTH},quality=95/media/a/ab/ab.mp4-thumb.jpg",
      "animated_thumbnail_template":"https://cdn/cdn-cgi/image/width={WIDTH},quality=95/media/a/ab/ab.mp4-thumb.webp",
      "maybe_catalina_fallback_animated_gif":"https://cdn/media/a/ab/ab.mp4-thumb.gif",
      "maybe_catalina_fallback_animated_gif_thumbnail_template":
      "https://cdn/cdn-cgi/image/width={WIDTH},quality=95/media/a/ab/ab.mp4-thumb.gif"}},
      "cover_image":{"maybe_cover_image_public_bucket_path":null,"maybe_cover_image_public_bucket_url":null,
      "maybe_links":null,"default_cover":{"image_index":12,"color_index":3}},"maybe_model_weight_info":null,
      "maybe_creator_user":null,"creator_set_visibility":"public","is_user_upload":false,
      "is_intermediate_system_file":false,"maybe_title":null,"maybe_text_transcript":null,
      "maybe_live_portrait_details":null,"maybe_style_name":null,"maybe_prompt_token":null,
      "maybe_original_filename":null,"maybe_duration_millis":null,"is_emulated_media_file":false,
      "stats":{"positive_rating_count":0,"bookmark_count":0},"created_at":"2024-05-01T12:00:00Z",
      "updated_at":"2024-05-02T12:00:00Z"}]})"));
}

// Covers the path for tokens with the "TR:" prefix, which reads tts_results and not media_files.
TEST_F(GetMediaFilesTest, ShowsSpeechOfOlderVoicesAsAFile) {
  make_user(server.db, {.username = "ann"});
  // No model row is inserted for TM:gone, so the query finds no title and the handler's "tacotron2
  // model" is expected. The creator does exist, so ann's details must be filled in.
  server.db.insert("tts_results", {{"token", "TR:1"},
                                   {"raw_inference_text", "Hello"},
                                   {"model_token", "TM:gone"},
                                   {"maybe_pretrained_vocoder_used", "hifigan-superres"},
                                   {"maybe_creator_user_token", "user_ann"},
                                   {"creator_set_visibility", "hidden"},
                                   {"public_bucket_wav_audio_path", "/tts/a.wav"},
                                   {"created_at", "2024-05-01 12:00:00"},
                                   {"updated_at", "2024-05-02 12:00:00"}});
  // Has the same keys as a reply for a real file, but is_emulated_media_file is true. The path is
  // the stored "/tts/a.wav" and is not built from a hash.
  EXPECT_EQ(get("file/TR:1"), one_line(R"(
      {"success":true,"media_file":{"token":"TR:1","media_class":"audio","media_type":"audio",
      "maybe_engine_category":null,"maybe_animation_type":null,"maybe_engine_extension":null,"maybe_batch_token":null,
      "maybe_scene_source_media_file_token":null,"public_bucket_path":"/tts/a.wav",
      "public_bucket_url":"https://cdn/tts/a.wav","media_links":{"cdn_url":"https://cdn/tts/a.wav",
      "maybe_thumbnail_template":null,"maybe_video_previews":null},
      "cover_image":{"maybe_cover_image_public_bucket_path":null,"maybe_cover_image_public_bucket_url":null,
      "maybe_links":null,"default_cover":{"image_index":0,"color_index":3}},
      "maybe_model_weight_info":{"weight_token":"TM:gone","weight_type":"tt2","weight_category":"text_to_speech",
      "title":"tacotron2 model","maybe_cover_image_public_bucket_path":null,"maybe_weight_creator":null},
      "maybe_creator_user":{"user_token":"user_ann","username":"ann","display_name":"Ms ann",
      "gravatar_hash":"hash_ann","default_avatar":{"image_index":24,"color_index":3}},
      "creator_set_visibility":"hidden","is_user_upload":false,"is_intermediate_system_file":false,"maybe_title":null,
      "maybe_text_transcript":"Hello","maybe_live_portrait_details":null,"maybe_style_name":null,
      "used_face_detailer":false,"used_upscaler":false,"maybe_prompt_token":null,"maybe_original_filename":null,
      "maybe_duration_millis":null,"is_emulated_media_file":true,"is_featured":false,
      "stats":{"positive_rating_count":0,"bookmark_count":0},"created_at":"2024-05-01T12:00:00Z",
      "updated_at":"2024-05-02T12:00:00Z","maybe_moderator_fields":null}})"));
  // The bare prefix is enough to choose the older table, where no row has that token.
  EXPECT_EQ(get("file/TR:"), "404");
  // The batch endpoint does not look in the older table, so such a token is skipped like an
  // unknown one.
  EXPECT_EQ(get("batch?tokens=TR:1"), R"({"success":true,"media_files":[]})");
}

// Checks both kinds of deletion, by the user and by a moderator, on both endpoints.
TEST_F(GetMediaFilesTest, DeletedFilesAreForModerators) {
  // Each column name doubles as the token of the row it marks as deleted, so a failure shows which
  // kind of deletion was involved.
  for (auto deleted_at : {"user_deleted_at", "mod_deleted_at"})
    insert_file({{"token", deleted_at}, {deleted_at, "2024-01-01"}});
  server.db.insert("tts_results", {{"token", "TR:gone"}, {"user_deleted_at", "2024-01-01"}});
  // A std::string, since "file/" + token would not compile with two plain character pointers. The
  // reply repeats the token, so finding it proves that the file was returned.
  for (std::string token : {"user_deleted_at", "mod_deleted_at", "TR:gone"}) {
    EXPECT_EQ(get("file/" + token), "404");
    EXPECT_THAT(get("file/" + token, moderator), HasSubstr(token));
  }
  // A batch leaves deleted files out and still succeeds, where the single endpoint answers 404.
  EXPECT_EQ(get("batch?tokens=user_deleted_at&tokens=mod_deleted_at"), R"({"success":true,"media_files":[]})");
  EXPECT_THAT(get("batch?tokens=mod_deleted_at", moderator), HasSubstr("mod_deleted_at"));
}

// Sets up files that name other files as sources, then changes the state of the two scenes step by
// step and asks as each viewer. With 5 states and 13 viewers the inner body runs 65 times. The
// file asked for is served in each case; what varies is whether its reply names the source.
TEST_F(GetMediaFilesTest, OnlyNamesPrivateAndDeletedSourcesToStaffAndToCreators) {
  auto ann = make_user(server.db), ben = make_user(server.db), cal = make_user(server.db);
  // The row holds what stored_credential makes of the key, while the viewer below sends the plain
  // "key_ann".
  server.db.insert("api_keys", {{"owner_user_token", ann}, {"api_key", mysql_queries::stored_credential("key_ann")}});
  const AnonymousVisitorTrackingToken first("avt_1"), second("avt_2"), third("avt_3");
  // Has both a user and a visitor as creator. The user counts: the first visitor is not expected
  // to see m_scene through this film, though their token is on it.
  insert_file({{"token", "m_film"},
               {"maybe_scene_source_media_file_token", "m_scene"},
               {"maybe_creator_user_token", ann},
               {"maybe_creator_anonymous_visitor_token", first}});
  // Has no user, so here the visitor token alone decides who made it.
  insert_file({{"token", "m_visitors_film"},
               {"maybe_scene_source_media_file_token", "m_visitors_scene"},
               {"maybe_creator_anonymous_visitor_token", first}});
  // The private source is in "d", with a trailing space, and the public photo in "p". The padded
  // token must be treated as m_scene, or its name would stay in the reply.
  insert_file({{"token", "m_portrait"},
               {"extra_file_modification_info", R"({"L":{"p":"m_photo","d":"m_scene "}})"},
               {"maybe_creator_user_token", ann}});
  // The other way round, with the scene in "p", so both positions are covered.
  insert_file({{"token", "m_visitors_portrait"},
               {"extra_file_modification_info", R"({"L":{"p":"m_visitors_scene","d":"m_photo"}})"},
               {"maybe_creator_anonymous_visitor_token", first}});
  insert_file({{"token", "m_photo"}});
  // Belongs to ben, so a viewer can qualify either as the maker of the film or as the maker of its
  // source.
  insert_file({{"token", "m_scene"}, {"maybe_creator_user_token", ben}});
  insert_file({{"token", "m_visitors_scene"}, {"maybe_creator_anonymous_visitor_token", second}});
  // Builds a chain of two projects, m_scene to m_draft to m_copy, with a padded token at its first
  // link. Neither project is private, so when m_copy's name is withheld from a viewer, the reason
  // is the state of m_scene two steps back.
  for (auto [copy, original] : {std::pair("m_draft", "m_scene "), std::pair("m_copy", "m_draft")})
    insert_file({{"token", copy},
                 {"media_class", "project"},
                 {"creator_set_visibility", "hidden"},
                 {"maybe_scene_source_media_file_token", original},
                 {"maybe_creator_user_token", cal}});
  // Ann made this video but not m_copy, its source, so she sees that name as the maker of the file
  // asked for.
  insert_file({{"token", "m_remix"},
               {"media_class", "video"},
               {"maybe_scene_source_media_file_token", "m_copy"},
               {"maybe_creator_user_token", ann}});
  // Its source is a video and not a project, so the chain ends there: m_remix must be named to
  // everyone, whatever the state of m_scene.
  insert_file({{"token", "m_sequel"}, {"maybe_scene_source_media_file_token", "m_remix"}});

  // Puts both cookies into one Cookie header. Both arguments must have that header, because the
  // results of get are dereferenced unchecked.
  auto cookies = [](const http::Headers& a, const http::Headers& b) -> http::Headers {
    return {{"Cookie", fmt::format("{}; {}", *a.get("Cookie"), *b.get("Cookie"))}};
  };
  // The flags say what the viewer sees while the scenes are private or deleted; in the other
  // states everyone sees the names. The default for sees_copy lets most rows leave it out.
  struct Viewer {
    std::string_view name;
    http::Headers headers;
    bool sees_scene, sees_visitors_scene, sees_copy = false;
  };
  // Ben made m_scene but not m_copy or m_remix, so he sees the first name and not the copy's.
  // After signing up, a visitor keeps what the visitor cookie gave and gains what the account
  // gives, hence true for both scenes. An invalid key is served like an anonymous caller and not
  // refused.
  const Viewer viewers[] = {
      {"anyone", {}, false, false},
      {"another user", server.signed_in(make_user(server.db)), false, false},
      {"an invalid key", {{"Authorization", "Bearer nonsense"}}, false, false},
      {"the film's creator", server.signed_in(ann), true, false, true},
      {"their API key", {{"Authorization", "Bearer key_ann"}}, true, false, true},
      {"the scene's creator", server.signed_in(ben), true, false},
      {"the copy's creator", server.signed_in(cal), false, false, true},
      {"a visitor who made a film", server.visitor(first), false, true},
      {"the same after signing up", cookies(server.visitor(first), server.signed_in(ben)), true, true},
      {"a visitor who made a scene", server.visitor(second), false, true},
      {"another visitor", server.visitor(third), false, false},
      {"a moderator", moderator, true, true, true},
      {"an admin", server.signed_in(make_user(server.db, {.role = "admin"})), true, true, true},
  };
  // The order matters, because each update changes only the columns it names and the rest carries
  // over. The fourth step clears the user's deletion and sets the moderator's, and the last clears
  // that too, leaving plain public files. A hidden source may be named to everyone; a private or
  // deleted one may not.
  const std::pair<std::string_view, bool> states[] = {
      {"creator_set_visibility = 'hidden'", true},
      {"creator_set_visibility = 'private'", false},
      {"creator_set_visibility = 'public', user_deleted_at = NOW()", false},
      {"user_deleted_at = NULL, mod_deleted_at = NOW()", false},
      {"mod_deleted_at = NULL", true}};
  for (auto [state, is_for_everyone] : states) {
    // The pattern matches m_scene and m_visitors_scene and no other token here, so new test files
    // must not end in "scene".
    must(Transactor(server.db).execute(fmt::format("UPDATE media_files SET {} WHERE token LIKE '%scene'", state)));
    for (const auto& viewer : viewers) {
      // Adds the viewer and the state to a failure message, which would otherwise not tell which
      // of the passes failed.
      SCOPED_TRACE(fmt::format("{}, {}", viewer.name, state));
      // One batch with both portraits, checked in both loops below: one source may have to be
      // named while the other is withheld. "m_visitors_scene" does not contain "m_scene", so the
      // two searches don't disturb each other.
      auto portraits = get("batch?tokens=m_portrait&tokens=m_visitors_portrait", viewer.headers);
      for (const auto& response :
           {get("file/m_film", viewer.headers), get("file/m_portrait", viewer.headers), portraits})
        EXPECT_EQ(response.contains("m_scene"), is_for_everyone || viewer.sees_scene) << response;
      for (const auto& response :
           {get("file/m_visitors_film", viewer.headers), get("file/m_visitors_portrait", viewer.headers), portraits})
        EXPECT_EQ(response.contains("m_visitors_scene"), is_for_everyone || viewer.sees_visitors_scene) << response;
      EXPECT_EQ(get("file/m_remix", viewer.headers).contains("m_copy"), is_for_everyone || viewer.sees_copy);
      // Also shows that the request succeeded, since a bare status would not contain the token.
      EXPECT_THAT(get("file/m_sequel", viewer.headers), HasSubstr("m_remix"));
    }
  }
}

// Separates requests that fail from those that succeed with nothing to return.
TEST_F(GetMediaFilesTest, RejectsInvalidRequests) {
  EXPECT_EQ(get("file/m_none"), "404");
  // The same unknown token gives 401 and not 404, which shows that the session is checked before
  // the lookup.
  EXPECT_EQ(get("file/m_none", {{"Cookie", "session=forged"}}), "401");
  // The parameter is named tokens, so this request lacks it and is refused.
  EXPECT_EQ(get("batch?token=m_1"), "422");
  // An empty value still counts as given, and matches no file.
  EXPECT_EQ(get("batch?tokens="), R"({"success":true,"media_files":[]})");
}

}  // namespace
