// Tests the older kinds of jobs, from the request to the row that a worker reads.
#include "lib/random/random.h"
#include "lib/time/time.h"
#include "service/web/lumora_web/testing/two_users_test.h"
#include "tests/testing/rows_as_text.h"

using testing::HasSubstr;
using testing::Not;

namespace {

// The smallest request that an endpoint accepts and its outcome for a user who prefers hidden
// visibility. Kinds that ignore the preference say public or private in their row.
struct Endpoint {
  std::string path, least_fields;
  std::string arguments;  // for the worker, if the request has only those fields
  std::string row;        // see LegacyJobs::kind_columns
  std::string when_repeated = "400 invalid idempotency token";
};

// The row has six values for the nine kind_columns because NULLs are left out, here the input
// token, its type and the download URL. In the arguments, T marks a TTS result, U an upload and F
// a media file.
const Endpoint face_animation{
    "animation/face_animation/create",
    R"("audio_source":{"maybe_tts_result_token":"TR:1"},"image_source":{"maybe_media_upload_token":"mu_1"})",
    R"({"cat":"la","args":{"La":{"a":{"T":"TR:1"},"i":{"U":"mu_1"},"f":"G","w":1280,"h":720}}})",
    "sad_talker lipsync_animation sad_talker vid_lipsync_sad_talker hidden 1", "400 Duplicate idempotency token"};
const Endpoint rerender{"animation/rerender/create", R"("video_source":"m_1","sd_model_token":"weight_1")",
                        R"({"cat":"vf","args":{"Rr":{"vs":{"F":"m_1"},"sd":"weight_1"}}})",
                        "rerender_a_video video_filter rerender_a_video hidden 1", "400 Duplicate idempotency token"};
const Endpoint fbx{"conversion/enqueue_fbx_to_gltf", R"("media_file_token":"m_1")", R"({"cat":"fc"})",
                   "convert_fbx_gltf format_conversion convert_fbx_gltf m_1 public 1",
                   "400 Duplicate idempotency token"};
const Endpoint scene{"conversion/enqueue_render_engine_scene", R"("media_file_token":"m_1")", R"({"cat":"bw"})",
                     "bevy_to_workflow convert_bvh_to_workflow bvh_to_workflow m_1 media_file public 1",
                     "400 Duplicate idempotency token"};
// The prompt isn't passed on. Without trim times, the clip runs from 0 to 3 seconds. The row gives
// media_file as the input's type even without an input token.
const Endpoint comfy{"workflow/comfy/create", R"("maybe_prompt":"unused")",
                     R"({"cat":"wf","args":{"Cu":{"cv":"hidden","ts":0,"te":3,"tf":24,"fp":false}}})",
                     "comfy_ui workflow comfy_ui media_file hidden 1"};
// A title of one space passes, since the check rejects only empty text, and the blank goes to the
// worker unchanged.
const Endpoint workflow_upload{
    "workflow/upload/prompt", R"("google_drive_link":"g","title":" ","description":"d","commit_hash":"c")",
    R"({"cat":"wf","args":{"Cu":{"gd":"g","ti":" ","de":"d","ch":"c","cv":"private","fp":false}}})",
    "comfy_ui workflow comfy_ui private 0"};
const Endpoint face_fusion{"workflows/enqueue_lipsync",
                           R"("audio_media_file_token":"m_1","image_or_video_media_file_token":" ")",
                           R"({"cat":"ff","args":{"Ff":{"a":"m_1","w":"l"}}})",
                           "face_fusion lipsync_animation vid_lipsync_face_fusion hidden 1"};
const Endpoint live_portrait{"workflows/enqueue_acting_face",
                             R"("source_media_file_token":"m_1","face_driver_media_file_token":"m_2")",
                             R"({"cat":"lp","args":{"Lp":{"p":"m_1","d":"m_2","w":"l"}}})",
                             "live_portrait live_portrait vid_live_portrait hidden 1"};
const Endpoint studio{
    "workflows/enqueue_studio", R"("style":"pop_art","input_file":"m_1")",
    R"({"cat":"wf","args":{"Cu":{"w":"s","in":"m_1","cv":"hidden","sn":"pop_art","tsm":0,"tem":7000,"wt":"l",)"
    R"("uc":true,"fp":false}}})",
    "comfy_ui workflow comfy_ui vid_studio hidden 0"};
// Copies its fields from studio, which therefore must be defined first: these globals are
// initialized in the order of their definitions.
const Endpoint style_transfer{
    "workflows/enqueue_vst", studio.least_fields,
    R"({"cat":"wf","args":{"Cu":{"w":"vst","in":"m_1","cv":"hidden","sn":"pop_art","tsm":0,"tem":7000,"wt":"l",)"
    R"("uc":true,"fp":false}}})",
    "comfy_ui workflow comfy_ui vid_style_transfer hidden 0"};
// The URL is trimmed and stored in its own column of the row, not in the arguments.
const Endpoint voice_download{"model_download/gsv", R"("download_url":" https://example.com/a.zip ")",
                              R"({"cat":"gs","args":{"Gs":{"cv":"public"}}})",
                              "gpt_sovits deprecated_field download_gpt_so_vits https://example.com/a.zip public 0",
                              "400 Duplicate idempotency token"};

Endpoint at(std::string path, Endpoint endpoint) {
  endpoint.path = std::move(path);
  return endpoint;
}

// The order matters: the verdicts in AreRestrictedToCertainUsers have one character per entry, in
// this order, so a new entry needs a new character there.
const Endpoint endpoints[] = {
    face_animation, rerender,        fbx,           scene,         at("conversion/enqueue_bvh_to_workflow", scene),
    comfy,          workflow_upload, face_fusion,   live_portrait, at("workflows/enqueue_face_mirror", live_portrait),
    studio,         style_transfer,  voice_download};

http::Headers with(http::Headers headers, std::string name, std::string value) {
  headers.add(std::move(name), std::move(value));
  return headers;
}

// Sends orders to a test server and reads back what they stored. send() is the basic step, and
// order() adds the endpoint's least fields to it. newest() sees only the latest row, so it must be
// called before another job is stored.
class LegacyJobs : public TwoUsersTest {
 protected:
  // The subscription leads to the plan through the slug, so both must say pro, and it must not
  // expire during the test. The priority of 30 reappears in the rows of ben's jobs.
  LegacyJobs() {
    Plan paid{.slug = "pro", .priority_level = 30, .plan_class = PaidPlan, .can_remove_lipsync_watermark = true};
    server.state->premium_plans.development_by_slug.emplace("pro", paid);
    server.db.insert("user_subscriptions", {{"user_token", ben},
                                            {"subscription_namespace", "murmela"},
                                            {"subscription_product_slug", "pro"},
                                            {"subscription_expires_at", utc_now() + std::chrono::hours(1)}});
  }

  // Returns the arguments of the new job, or the error response.
  std::string send(const Endpoint& endpoint, http::Headers who, std::string_view fields,
                   std::string_view token = generate_random_uuid()) {
    // Exempts the request from the rate limits, which a test with many orders would soon reach.
    // The header is sent with an empty value.
    if (!counts_for_limits) who.add("boundfree", "");
    // The token and the fields are pasted in unescaped, so both must be valid JSON text, and the
    // fields can't be empty because a comma precedes them.
    auto reply = ask("POST", endpoint.path, who, fmt::format(R"({{"uuid_idempotency_token":"{}",{}}})", token, fields));
    if (!reply.starts_with('{')) return reply;
    auto key = endpoint.path == voice_download.path ? "job_token" : "inference_job_token";
    EXPECT_EQ(reply, fmt::format(R"({{"success":true,"{}":"{}"}})", key, newest("token")));
    return newest("maybe_inference_args");
  }
  // The comma is added only if something follows, since JSON allows no trailing one. Each order
  // gets a fresh token and is never taken for a repetition.
  std::string order(const Endpoint& endpoint, const http::Headers& who, const std::string& further_fields = {}) {
    return send(endpoint, who, endpoint.least_fields + (further_fields.empty() ? "" : ",") + further_fields);
  }
  std::string newest(std::string_view columns, std::string_view table = "generic_inference_jobs") {
    return newest_row_as_text(server.db, columns, table);
  }
  http::Headers as_user_with(Columns columns) {
    return server.signed_in(make_user(server.db, {.columns = std::move(columns)}));
  }

  static constexpr std::string_view kind_columns =
      "job_type, inference_category, maybe_model_type, product_category, maybe_input_source_token, "
      "maybe_input_source_token_type, maybe_download_url, creator_set_visibility, is_keepalive_required";
  const http::Headers &as_free = as_ann, &as_paying = as_ben;
  const http::Headers as_moderator = server.signed_in(make_user(server.db, {.role = "mod"}));
  bool counts_for_limits = false;
};

// ---- what all kinds have in common ----

TEST_F(LegacyJobs, EachKindStoresItsRowOnce) {
  auto user = as_user_with({{"preferred_tts_result_visibility", "hidden"}});
  auto banned = as_user_with({{"is_banned", true}});
  for (const auto& endpoint : endpoints) {
    SCOPED_TRACE(endpoint.path);
    // One token serves three requests. The banned user's comes first and must not spend it, or the
    // valid order would be refused as a repetition.
    auto token = generate_random_uuid();
    EXPECT_THAT(send(endpoint, banned, endpoint.least_fields, token), testing::StartsWith("401"));
    EXPECT_EQ(send(endpoint, user, endpoint.least_fields, token), endpoint.arguments);
    EXPECT_EQ(newest(kind_columns), endpoint.row);
    EXPECT_EQ(send(endpoint, user, endpoint.least_fields, token), endpoint.when_repeated);
  }
  EXPECT_EQ(must(Transactor(server.db).fetch_one<size_t>("SELECT COUNT(*) FROM generic_inference_jobs")),
            std::size(endpoints));
}

// If these jobs had separate tokens, videos could be generated at our expense: a video's job can't be stored if one of
// these jobs has the same token.
TEST_F(LegacyJobs, ShareIdempotencyTokensWithPaidGenerations) {
  auto order_video = [&](std::string_view token) {
    return ask("POST", "omni_gen/generate/video", as_ann,
               fmt::format(R"({{"idempotency_token":"{}","model":"veo_2","prompt":"a fox"}})", token));
  };
  for (const auto& endpoint : endpoints) {
    SCOPED_TRACE(endpoint.path);
    auto token = generate_random_uuid();
    EXPECT_THAT(send(endpoint, as_ann, endpoint.least_fields, token), testing::StartsWith("{"));
    EXPECT_EQ(order_video(token), "400 repeated idempotency token");
    token = generate_random_uuid();
    // Ann can't pay for the video, but the attempt has already spent the token, so the job is
    // refused too.
    EXPECT_EQ(order_video(token), "402");
    EXPECT_EQ(send(endpoint, as_ann, endpoint.least_fields, token), endpoint.when_repeated);
  }
}

TEST_F(LegacyJobs, AcceptAnyTextAsATokenOnce) {
  for (std::string text : {"", "undefined", "\\u0000", "🦊"}) {
    EXPECT_EQ(send(fbx, as_ann, fbx.least_fields, text), fbx.arguments) << text;
    // A space at the end doesn't make a different token. Even the empty token counts as repeated
    // when a single space is sent.
    EXPECT_EQ(send(fbx, as_ann, fbx.least_fields, text + " "), fbx.when_repeated) << text;
  }
  EXPECT_EQ(send(fbx, as_ann, fbx.least_fields, std::string(256, 'x')), "500 server error");

  // If a job can't be stored, its token isn't spent.
  auto token = generate_random_uuid(), too_long = std::string(33, 'm');
  // The 33 characters pass the endpoint's checks and fail at the insert, which is also the step
  // that spends this endpoint's token.
  EXPECT_EQ(send(fbx, as_ann, fmt::format(R"("media_file_token":"{}")", too_long), token), "500 server error");
  EXPECT_EQ(send(fbx, as_ann, fbx.least_fields, token), fbx.arguments);
}

TEST_F(LegacyJobs, TheRowDescribesTheCaller) {
  constexpr auto columns =
      "maybe_creator_user_token, creator_ip_address, creator_set_visibility, priority_level, is_debug_request, "
      "maybe_routing_tag, status";
  order(face_animation, {{"X-Forwarded-For", "10.0.0.1"}});
  EXPECT_EQ(newest(columns), "10.0.0.1 public 0 0 pending");
  auto tester =
      with(with(with(as_paying, "X-Forwarded-For", "10.0.0.2"), "toggle-trace-pane", ""), "routing-tag", " a100 ");
  order(face_animation, tester, R"("creator_set_visibility":"private")");
  EXPECT_EQ(newest(columns), "user_ben 10.0.0.2 private 30 1 a100 pending");
  // The event names the job as its target and as what was created, so the token is selected twice
  // to build the expected text.
  EXPECT_EQ(newest("event_type, maybe_target_user_token, maybe_target_entity_token, maybe_created_entity_token",
                   "firehose_entries"),
            "lipsync_animation_started user_ben " + newest("token, token"));

  // Rerender normally requires a keepalive, as its expected row shows. This user's loyalty key
  // lifts that without a subscription.
  order(rerender, as_user_with({{"maybe_loyalty_program_key", "murmela_contributor"}}));
  EXPECT_EQ(newest("is_keepalive_required"), "0");
}

TEST_F(LegacyJobs, SucceedEvenIfTheEventFeedFails) {
  must(Transactor(server.db).execute("RENAME TABLE firehose_entries TO elsewhere"));
  // The outcome is compared only after the table has its name back.
  auto outcome = order(face_animation, as_free);
  must(Transactor(server.db).execute("RENAME TABLE elsewhere TO firehose_entries"));
  EXPECT_EQ(outcome, face_animation.arguments);
}

TEST_F(LegacyJobs, AreRestrictedToCertainUsers) {
  // A minus stands for 401 and a plus for any other reply, so a plus proves only that access
  // wasn't refused.
  auto admitted = [&](const http::Headers& who) {
    std::string verdicts;
    for (const auto& endpoint : endpoints) verdicts += order(endpoint, who).starts_with("401") ? '-' : '+';
    return verdicts;
  };
  // Without the flags, visitors are refused only by face_fusion, live_portrait, its face mirror
  // variant and voice_download.
  EXPECT_EQ(admitted(signed_out), "+++++++---++-");
  server.state->feature_flags.force_session_studio_flag = true;
  server.state->feature_flags.force_session_vst_flag = true;
  EXPECT_EQ(admitted(signed_out), "++----+------");
  // The studio feature opens the three conversions but not the studio endpoint, which depends on
  // the other feature, as do comfy and style_transfer.
  EXPECT_EQ(admitted(as_user_with({{"maybe_feature_flags", "studio"}})), "+++++-++++--+");
  EXPECT_EQ(admitted(as_user_with({{"maybe_feature_flags", "video_style_transfer"}})), "++---++++++++");
  EXPECT_EQ(order(fbx, signed_out), "401 unauthorized");
  // A session that can't be read is an error even where visitors are welcome; the caller isn't
  // treated as signed out.
  EXPECT_EQ(order(rerender, {{"Cookie", "session=broken"}}), "500 server error");
}

TEST_F(LegacyJobs, VisitorsUsersAndDownloadsAreCountedSeparately) {
  counts_for_limits = true;
  // Three orders use up the visitors' allowance. The next is refused at rerender and also at
  // comfy, so visitors have one count across both endpoints.
  for (int i = 0; i < 3; ++i) order(rerender, signed_out);
  EXPECT_EQ(order(rerender, signed_out), "429 rate limited");
  EXPECT_EQ(order(comfy, signed_out), "429");
  // Downloads have their own count: ann's fourth is refused while her rerender still goes through.
  for (int i = 0; i < 3; ++i) EXPECT_EQ(order(voice_download, as_ann), voice_download.arguments);
  EXPECT_EQ(order(voice_download, as_ann), "429");
  EXPECT_EQ(order(rerender, as_ann), rerender.arguments);
}

TEST_F(LegacyJobs, ErrorsNameWhatIsMissingOrWrong) {
  // These fields replace the least fields, and each case ends at the first check that fails, which
  // also shows the order of the checks. An empty audio token, given by position in an array,
  // counts as specified, so the complaint moves on to the image. The voice title is trimmed before
  // it is measured: the two letters of " ab " are too few, while the three of Bob are accepted in
  // another test.
  std::tuple<Endpoint, std::string, std::string> cases[] = {
      {face_animation, R"("audio_source":{},"image_source":{})", "audio source not fully specified"},
      {face_animation, R"("audio_source":["",null,null,null],"image_source":{})", "image source not fully specified"},
      {rerender, R"("seed":1)", "video source not fully specified"},
      {rerender, R"("video_source":"")", "sd model not fully specified"},
      {fbx, R"("media_file_token":"")", "media_file_token is empty"},
      {scene, R"("media_file_token":" ")", "token is empty"},
      {comfy, R"("maybe_output_path":"out/../../x")", R"(maybe_output_path must not contain "..")"},
      {workflow_upload, R"("google_drive_link":"","title":"","description":"","commit_hash":"")",
       "Missing Google Drive Link"},
      {workflow_upload, R"("google_drive_link":"g","title":"","description":"","commit_hash":"")", "Missing Title"},
      {workflow_upload, R"("google_drive_link":"g","title":"t","description":"","commit_hash":"")",
       "Missing Description"},
      {workflow_upload, R"("google_drive_link":"g","title":"t","description":"d","commit_hash":"")",
       "Missing commit hash"},
      {studio, studio.least_fields + R"(,"frame_skip":0)", "Invalid frame skip value"},
      {style_transfer, studio.least_fields + R"(,"use_strength":1.01)", "Strength must be between 0.0 and 1.0"},
      {voice_download, R"("download_url":"","maybe_title":" ab ")", "title is too short"},
      {voice_download, R"("download_url":"file:///etc/passwd")", "Bad model download URL"},
  };
  for (const auto& [endpoint, fields, message] : cases) EXPECT_EQ(send(endpoint, as_ann, fields), "400 " + message);
  EXPECT_EQ(send(scene, as_ann, scene.least_fields, " "), "400 idempotency token is empty");
  for (const auto& endpoint : {face_fusion, voice_download})
    EXPECT_EQ(send(endpoint, as_ann, endpoint.least_fields, "short"),
              "400 idempotency token does not match the expected format");
  EXPECT_EQ(must(Transactor(server.db).fetch_one<int>("SELECT COUNT(*) FROM generic_inference_jobs")), 0);
  // Sent directly, because send() builds only objects. An array is read by position, so one
  // element is too few for this struct.
  EXPECT_THAT(server.ask("POST", "/v1/" + studio.path, {}, R"(["a"])").body,
              HasSubstr("struct VstRequest with 24 elements"));
  EXPECT_THAT(server.ask("POST", "/v1/" + fbx.path, {}, "1").body,
              HasSubstr("expected struct EnqueueFbxToGltfRequest"));
}

// ---- the arguments of each kind ----

TEST_F(LegacyJobs, OptionsGoToTheWorkerUnderItsKeys) {
  // If a TTS result and a media file are both given, the media file wins. The portrait format
  // swaps the default 1280 by 720, and disabling the enhancement removes the f key.
  EXPECT_EQ(send(face_animation, as_paying,
                 R"("audio_source":{"maybe_tts_result_token":"TR:1","maybe_media_file_token":"m_1"},
                    "image_source":{"maybe_media_file_token":"m_2"},"dimensions":"twitter_portrait","make_still":true,
                    "disable_face_enhancement":true,"remove_watermark":true)"),
            R"({"cat":"la","args":{"La":{"a":{"F":"m_1"},"i":{"F":"m_2"},"s":true,"m":true,"w":720,"h":1280}}})");
  // A false make_still and a free user's wish to remove the watermark leave no trace in the
  // arguments. By contrast, a seed of 0 is kept below.
  EXPECT_EQ(order(face_animation, as_free, R"("make_still":false,"remove_watermark":true)"), face_animation.arguments);
  EXPECT_THAT(
      order(rerender, as_free, R"("prompt":" p","a_prompt":"a","n_prompt":"n","lora_model_token":"l","seed":0)"),
      HasSubstr(R"("lora":"l","p":" p","ap":"a","np":"n","se":0})"));
  EXPECT_EQ(order(scene, as_free, R"("camera":"pan","camera_speed":0.5,"skybox":"night")"),
            R"({"cat":"bw","args":{"Es":{"c":"pan","s":0.5,"b":"night"}}})");
  // The webcam flag has two effects: wc in the arguments and a different product category in the
  // row.
  EXPECT_THAT(order(live_portrait, as_free, R"("used_webcam":true,"maybe_crop":{"x":1,"y":2,"width":3,"height":4})"),
              HasSubstr(R"("c":{"x":1,"y":2,"h":4,"w":3},"w":"l","wc":true})"));
  EXPECT_EQ(newest("product_category"), "vid_live_portrait_webcam");

  // These headers become pa, sv and sp. The text "no" still turns its option on, while "False"
  // turns it off.
  auto tester =
      with(with(with(as_free, "PYTHON-WORKFLOW-ARGS", "no"), "SKIP-PROCESS-VIDEO", "False"), "SLEEP-MILLIS", "+5");
  // Two dots inside a name are accepted here. Numbers in the modifications come out as floating
  // point, so 1 becomes 1.0.
  EXPECT_EQ(order(comfy, tester,
                  R"("maybe_lora_model":"l","maybe_json_modifications":{"a":1},"maybe_workflow_config":"w",
                     "maybe_input_file":"m_1","maybe_output_path":"a..b/c","maybe_target_fps":60)"),
            R"({"cat":"wf","args":{"Cu":{"lora":"l","workflow_config":"w","json_modifications":{"a":1.0},"in":"m_1",)"
            R"("out":"a..b/c","cv":"public","ts":0,"te":3,"tf":60,"pa":true,"sv":false,"sp":5,"fp":false}}})");
  EXPECT_EQ(newest("maybe_input_source_token"), "m_1");
  constexpr auto cover = R"("creator_set_visibility":"hidden","maybe_cover_image_media_file_token":"m_cover")";
  EXPECT_THAT(order(workflow_upload, as_free, cover), HasSubstr(R"("cv":"hidden")"));
  // The chosen visibility reaches the worker's arguments, but the row of an uploaded workflow
  // stays private. For voice_download below, it applies to both.
  EXPECT_EQ(newest("creator_set_visibility, maybe_cover_image_media_file_token"), "private m_cover");
  EXPECT_EQ(order(voice_download, as_free, std::string(cover) + R"(,"maybe_title":" Bob ","maybe_description":" ")"),
            R"({"cat":"gs","args":{"Gs":{"ti":"Bob","cv":"hidden"}}})");
  EXPECT_EQ(newest("creator_set_visibility, maybe_cover_image_media_file_token"), "hidden m_cover");
}

TEST_F(LegacyJobs, ClipsAreAsLongAsThePlanAllows) {
  // Free clips may last 3 seconds and ben's 20. From 5 to 8 is exactly 3 and is kept. A window
  // that is too long or ends before it starts isn't shortened but replaced by 0 to 3, so ben's 21
  // seconds become 3.
  std::tuple<const http::Headers&, int, int, std::string> seconds[] = {{as_free, 5, 8, R"("ts":5,"te":8)"},
                                                                       {as_free, 0, 4, R"("ts":0,"te":3)"},
                                                                       {as_paying, 0, 20, R"("ts":0,"te":20)"},
                                                                       {as_paying, 0, 21, R"("ts":0,"te":3)"},
                                                                       {as_paying, 5, 3, R"("ts":0,"te":3)"}};
  for (const auto& [who, start, end, window] : seconds)
    EXPECT_THAT(
        order(comfy, who, fmt::format(R"("maybe_trim_start_seconds":{},"maybe_trim_end_seconds":{})", start, end)),
        HasSubstr(window));
  // Here the limits are 7000 without a plan, even for a moderator, and 10000 for ben. From 1 to
  // 7002 lasts 7001 and is replaced. The replacement is the longest window the caller may have, so
  // ben's reversed one becomes 0 to 10000.
  std::tuple<const http::Headers&, int, int, std::string> millis[] = {
      {as_moderator, 1, 7002, R"("tsm":0,"tem":7000)"},
      {as_paying, 1, 10'001, R"("tsm":1,"tem":10001)"},
      {as_paying, 5000, 4000, R"("tsm":0,"tem":10000)"}};
  for (const auto& [who, start, end, window] : millis)
    EXPECT_THAT(order(studio, who, fmt::format(R"("trim_start_millis":{},"trim_end_millis":{})", start, end)),
                HasSubstr(window));
}

TEST_F(LegacyJobs, OnlySomeUsersCanRemoveTheWatermark) {
  const std::string removal = R"("remove_watermark":true)";
  // This origin changes the watermark from l to m. The wish to remove it is ignored because ann
  // has no plan.
  auto from_voice_site = with(as_free, "Origin", "https://murmela.com");
  EXPECT_THAT(order(face_fusion, from_voice_site, removal), HasSubstr(R"("w":"m")"));
  EXPECT_THAT(order(live_portrait, as_paying), HasSubstr(R"("w":"l")"));
  for (const auto& who : {as_paying, as_moderator}) {
    // live_portrait expresses the removal by leaving out w, whereas style_transfer stores rm and
    // leaves out wt.
    EXPECT_THAT(order(live_portrait, who, removal), Not(HasSubstr(R"("w")")));
    EXPECT_THAT(order(style_transfer, who, removal), HasSubstr(R"(7000,"rm":true,"uc")"));
  }
  EXPECT_THAT(order(style_transfer, as_paying, R"("remove_watermark":false)"), HasSubstr(R"("rm":false,"wt":"l")"));
  EXPECT_THAT(order(style_transfer, from_voice_site, removal), HasSubstr(R"(7000,"wt":"m")"));
  // Studio is stricter: neither ben's plan nor the origin has an effect, so both callers get l.
  // The moderator's wish is granted.
  for (const auto& who : {as_paying, from_voice_site})
    EXPECT_THAT(order(studio, who, removal), HasSubstr(R"(7000,"wt":"l")"));
  EXPECT_THAT(order(studio, as_moderator, removal), HasSubstr(R"(7000,"rm":true,"uc")"));
}

// The prompt is split at the first three dashes: "a cat" goes to pp, and "a dog --- a cow" goes to
// tp. An explicit travel prompt replaces the second part. If nothing precedes the dashes, pp is
// absent; if nothing follows them, there is no split and pp keeps the dashes.
TEST_F(LegacyJobs, ConflictingOptionsOfAStyleTransferAreResolved) {
  // For ann, only the upscaler survives of these four; for ben, dl and uv are stored too. In both
  // cases, up takes the place of the usual uc.
  constexpr auto premium = R"("use_upscaler":true,"use_cinematic":true,"disable_lcm":true,"use_cogvideo":true)";
  // Headers take priority over the body: LIPSYNC-ENABLED turns on el and le although the body says
  // false, and USE-COGVIDEO with 0 stores uv as false. In the latter case, disable_lcm is dropped,
  // since uc is stored and not up.
  std::tuple<http::Headers, std::string, std::string> cases[] = {
      {as_free, R"("prompt":" a cat --- a dog --- a cow ","negative_prompt":" dark ")",
       R"("pp":"a cat","np":"dark","tp":"a dog --- a cow",)"},
      {as_free, R"("prompt":"a cat --- a dog","travel_prompt":"x")", R"("pp":"a cat","tp":"x",)"},
      {as_free, R"("prompt":"--- a dog")", R"(7000,"tp":"a dog",)"},
      {as_free, R"("prompt":"a cat --- ")", R"("pp":"a cat ---","wt")"},
      {as_free, premium, R"("wt":"l","up":true,"fp")"},
      {as_paying, premium, R"("wt":"l","up":true,"dl":true,"uv":true,"fp")"},
      {with(as_paying, "USE-COGVIDEO", "0"), R"("use_upscaler":false,"disable_lcm":true)",
       R"("wt":"l","uc":true,"uv":false,"fp")"},
      {with(as_paying, "DISABLE-LCM", "1"), R"("use_upscaler":true)", R"("up":true,"dl":true,"fp")"},
      {with(as_free, "LIPSYNC-ENABLED", "yes"), R"("enable_lipsync":false)", R"("el":true,"wt":"l","le":true,)"},
      {as_free, R"("use_lipsync":false,"use_face_detailer":true,"use_strength":1,"frame_skip":2)",
       R"("el":false,"wt":"l","fd":true,"le":false,"uc":true,"s":1.0,"fs":2,)"},
      {as_free,
       R"("input_depth_file":" ","input_normal_file":"n","input_outline_file":"o","global_ipa_media_token":"g")",
       R"("in":"m_1","nf":"n","of":"o","gi":"g",)"},
  };
  // The expected pieces span neighbouring keys, so they also prove that nothing stands between
  // them, such as dl in ann's premium case.
  for (const auto& [who, fields, arguments] : cases) EXPECT_THAT(order(studio, who, fields), HasSubstr(arguments));
}

TEST_F(LegacyJobs, APreviewShowsWhatTheWorkerHasFinished) {
  order(style_transfer, as_free);
  auto token = newest("token");
  auto preview = [&] { return ask("GET", "workflows/preview_status/" + token, signed_out); };
  EXPECT_THAT(preview(), HasSubstr(R"("request":{},"status":{"status":"pending","maybe_extra_status_description":null,)"
                                   R"("maybe_assigned_worker":null,"maybe_assigned_cluster":null,)"
                                   R"("maybe_first_started_at":null,"attempt_count":0,"requires_keepalive":false,)"
                                   R"("maybe_failure_category":null,"progress_percentage":0},"maybe_result":null,)"));
  std::string progress = R"({"expected_stages":2,"currently_active_stage":1,"per_stage_frame_count":9,"stages":[)"
                         R"({"stage_progress":1,"expected_frame_count":9,"stage_complete":false,"frames":["u"]}]})";
  // The key ends in the job's token. The text must list its members in the reply's order, because
  // the next check compares it literally.
  must(server.state->redis.command("SET", "progress:style_transfer:" + token, progress));
  EXPECT_THAT(preview(), HasSubstr(R"("maybe_result":)" + progress));
  // Progress that isn't valid JSON makes the whole preview fail; it isn't treated as a missing
  // result.
  must(server.state->redis.command("SET", "progress:style_transfer:" + token, "half"));
  EXPECT_EQ(preview(), "500 server error");
  EXPECT_EQ(ask("GET", "workflows/preview_status/jinf_other", signed_out), "404 not found");
}

}  // namespace
