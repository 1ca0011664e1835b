// Uploads files of every kind, and checks what arrives in the bucket and the database.
#include <regex>

#include "api_clients/cloud_storage/bucket_from_env.h"
#include "lib/files/media/geotags.h"
#include "lib/hashing/hashing.h"
#include "schema/database/mysql_queries/stored_credential.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/upload_testing.h"
#include "tests/testing/archives.h"
#include "tests/testing/disconnected_client.h"
#include "tests/testing/eventually.h"
#include "tests/testing/media.h"

using testing::HasSubstr;

static std::string make_video(std::string_view ending) {
  return make_media({"-f", "lavfi", "-i", "testsrc=size=64x48:rate=10:duration=2"}, ending);
}
static std::string make_sound(std::string_view ending) {
  return make_media({"-f", "lavfi", "-i", "sine=duration=1"}, ending);
}

TEST_F(Uploads, StoreEveryKindOfFile) {
  auto png = make_picture("png"), wav = make_sound("wav"), mp4 = make_video("mp4");
  std::string gzip = "\x1f\x8b\x08 splats";
  struct Case {
    std::string_view endpoint;
    Fields fields;
    File file;
    std::string_view row, prompt_and_is_intermediate = "[null, 0]";
  };
  const Case cases[] = {
      {"/image",
       {{"maybe_title", " "}, {"maybe_prompt_token", "prompt_1"}, {"source", "skipped"}},
       {"a.gif", png},
       R"(["image", "png", "image/png", "image_", ".png", " ", null, null, "upload", 1, null, "private"])",
       R"(["prompt_1", 0])"},
      {"/image",
       {{"is_intermediate_system_file", "true"}},
       {"", png},
       R"(["image", "png", "image/png", "image_", ".png", null, null, null, "upload", 1, null, "private"])",
       "[null, 1]"},
      {"/image",
       {{"maybe_generation_provider", " fal "}, {"is_intermediate_system_file", "true"}},
       {"", png},
       R"(["image", "png", "image/png", "image_", ".png", null, null, null, "inference3rd", 0, "fal", "private"])"},
      {"/audio",
       {{"maybe_title", " "}, {"maybe_visibility", "hidden"}},
       {"a.wav", wav},
       R"(["audio", "wav", "audio/x-wav", "aud_", ".wav", null, 1000, null, "upload", 1, null, "hidden"])"},
      {"/audio",
       {},
       {"a", mp4},
       R"(["audio", "mp4", "video/mp4", "aud_", ".mp4", null, null, null, "upload", 1, null, "private"])"},
      {"/spz",
       {{"maybe_title", " a "}},
       {"A.Ceramic.SPZ", gzip},
       R"(["splat", "spz", "application/gzip", "zentile_", ".ceramic.spz", "a", null, null, "upload", 0, null, "private"])"},
      {"/video",
       {{"title", " "}, {"visibility", "none"}},
       {"blob", mp4},
       R"(["video", "mp4", "video/mp4", "video_", ".mp4", " ", 2000, null, "device_api", 1, null, "private"])"},
      {"/video",
       {{"source", "file"}},
       {"blob", mp4},
       R"(["video", "mp4", "video/mp4", "video_", ".mp4", null, 2000, null, "upload", 1, null, "private"])"},
      {"/new_video",
       {{"maybe_prompt_token", "prompt_1"}},
       {"a", mp4},
       R"(["video", "mp4", "video/mp4", "video_", ".mp4", null, 2000, 64, "upload", 1, null, "private"])",
       R"(["prompt_1", 0])"},
      {"",
       {{"visibility", "public"}, {"title", "first"}, {"title", "last"}},
       {"a", mp4},
       R"(["video", "mp4", "video/mp4", "upload_", ".mp4", "last", 2000, 64, "upload", 0, null, "public"])"},
      {"",
       {{"maybe_generation_provider", "nobody"}},
       {"a", wav},
       R"(["audio", "wav", "audio/x-wav", "upload_", ".wav", null, 1000, null, "upload", 0, null, "private"])"},
      {"",
       {},
       {"a.SPZ ", gzip},
       R"(["splat", "spz", "application/gzip", "upload_", ".spz", null, null, null, "upload", 0, null, "private"])"},
      {"",
       {},
       {"a", "HIERARCHY of bones"},
       R"(["dimensional", "bvh", "application/octet-stream", "upload_", ".bvh", null, null, null, "upload", 0, null, "private"])"},
      {"",
       {},
       {"a", R"({"asset":{}})"},
       R"(["mesh", "gltf", "application/json", "upload_", ".gltf", null, null, null, "upload", 0, null, "private"])"},
  };
  auto headers = server.signed_in(ann);
  for (const auto& [endpoint, fields, file, row, prompt_and_is_intermediate] : cases) {
    auto response = upload(endpoint, fields, file, headers);
    ASSERT_EQ(response.status, 200) << endpoint << file.name << response.body;
    EXPECT_EQ(newest("media_class, media_type, maybe_mime_type, maybe_public_bucket_prefix, "
                     "maybe_public_bucket_extension, maybe_title, maybe_duration_millis, maybe_frame_width, "
                     "origin_category, is_user_upload, maybe_generation_provider, creator_set_visibility"),
              row);
    EXPECT_EQ(newest("maybe_prompt_token, is_intermediate_system_file"), prompt_and_is_intermediate);
    auto token = newest("token");
    EXPECT_EQ(response.body,
              fmt::format(R"({{"success":true,"media_file_token":{}}})", token.substr(1, token.size() - 2)));
    EXPECT_EQ(newest("file_size_bytes, checksum_sha2, maybe_creator_user_token"),
              fmt::format(R"([{}, "{}", "{}"])", file.bytes.size(), sha256_hash_bytes(file.bytes), ann));
    EXPECT_TRUE(object() == file.bytes);
    EXPECT_EQ(newest("maybe_mime_type"), fmt::format(R"(["{}"])", served_type()));
  }
}

TEST_F(Uploads, GetTheVisibilityThatTheirOwnerPrefersNow) {
  auto headers = server.signed_in(make_user(server.db, {.role = "mod"}));
  EXPECT_EQ(server.ask("GET", "/v1/session", headers).status, 200);  // puts the session into the cache
  must(Transactor(server.db).execute("UPDATE users SET preferred_tts_result_visibility = 'hidden'"));
  const std::pair<std::string_view, File> uploads[] = {{"/image", {"a.png", make_picture("png")}},
                                                       {"/new_engine_asset", {"a.glb", "asset"}},
                                                       {"/pmx", {"a.zip", make_zip({{"a.pmx", "a model"}})}}};
  for (const auto& [endpoint, file] : uploads) {
    EXPECT_EQ(upload(endpoint, {{"engine_category", "expression"}}, file, headers).status, 200) << endpoint;
    EXPECT_EQ(newest("creator_set_visibility"), R"(["hidden"])") << endpoint;
  }
}

TEST_F(Uploads, RejectUnsuitableFilesAndForms) {
  auto png = make_picture("png"), mp4 = make_video("mp4"), mov = make_video("mov");
  struct Case {
    std::string_view endpoint;
    Fields fields;
    std::optional<File> file;
    int status;
    std::string_view answer;
  };
  const Case cases[] = {
      {"/image", {}, {{"a.png", mp4}}, 400, R"({"BadInput":"unpermitted mime type: video/mp4"})"},
      {"/image", {}, {{"a.png", ""}}, 400, R"({"BadInput":"Could not determine mimetype for file"})"},
      {"/image", {{"uuid_idempotency_token", ""}}, {{"", png}}, 400, R"({"BadInput":"Idempotency token is required"})"},
      {"/image",
       {{"is_intermediate_system_file", "true"}, {"maybe_prompt_token", "p"}},
       {{"", png}},
       400,
       R"({"BadInput":"Cannot set `is_intermediate_system_file` to true if `maybe_prompt_token` is provided."})"},
      {"/image", {{"maybe_title", std::string(2049, 'a')}}, {{"", png}}, 400, "Payload error"},
      {"/image",
       {{"maybe_visibility", "Public"}},
       {{"", png}},
       400,
       "An error occurred processing field: maybe_visibility"},
      {"/image", {{"maybe_title", "a"}, {"maybe_title", "a"}}, {{"", png}}, 400, "Duplicate field found: maybe_title"},
      {"/image",
       {{"is_intermediate_system_file", "yes"}, {"maybe_visibility", "Public"}, {"maybe_visibility", "public"}},
       {},
       400,
       "An error occurred processing field: is_intermediate_system_file"},
      {"/audio",
       {{"maybe_generation_provider", "\xe9"}, {"maybe_title", "\xe9"}},
       {},
       400,
       "An error occurred processing field: maybe_generation_provider"},
      {"/image", {}, {}, 400, "Required field is missing: file"},
      {"/audio", {}, {{"a.wav", "RIFF    WAVEnothing"}}, 400, R"({"BadInput":"could not decode file"})"},
      {"/audio",
       {{"uuid_idempotency_token", "short"}},
       {{"a", png}},
       400,
       R"({"BadInput":"idempotency token does not match the expected format"})"},
      {"/spz", {}, {{"a.spz ", "\x1f\x8b\x08"}}, 400, R"({"BadInput":"File must have .spz extension"})"},
      {"/spz", {}, {{"a.spz", png}}, 400, R"({"BadInput":"SPZ file must be gzip-compressed"})"},
      {"/new_video",
       {{"maybe_resample_fps", "25"}},
       {{"", mp4}},
       400,
       R"({"BadInput":"Resample FPS must be 24 or lower"})"},
      {"/new_video",
       {{"maybe_resample_fps", "256"}},
       {{"", mp4}},
       400,
       "An error occurred processing field: maybe_resample_fps"},
      {"/new_video",
       {{"maybe_trim_start_millis", "5"}, {"maybe_trim_end_millis", "5"}},
       {{"", mp4}},
       400,
       R"({"BadInput":"Trim start must be less than trim end"})"},
      {"/new_video",
       {{"maybe_trim_end_millis", "0"}},
       {{"", mp4}},
       400,
       R"({"BadInput":"Trim end must be greater than 0"})"},
      {"/new_video",
       {},
       {{"", mov}},
       401,
       R"({"NotAuthorizedVerbose":"QuickTime uploads are not enabled for this account"})"},
      {"/video", {}, {{"", mov}}, 400, R"({"BadInput":"unsupported mimetype"})"},
      {"/video", {}, {{"", "\xff\xfe no film"}}, 400, R"({"BadInput":"unknown mimetype"})"},
      {"", {{"visibility", "Public"}}, {{"", png}}, 400, R"({"BadInput":"invalid visibility"})"},
      {"", {}, {{"a", "bytes"}}, 400, R"({"BadInput":"bad request"})"},
      {"", {{"title", std::string(65'537, 'a')}}, {{"", png}}, 400, R"({"BadInput":"bad request"})"},
      {"/spz", {{"maybe_title", std::string(65'537, 'a')}}, {{"a.spz", "\x1f\x8b\x08"}}, 400, "Payload error"},
      {"", {}, {{"a", ""}}, 400, R"({"BadInput":"missing file contents"})"},
      {"", {{"uuid_idempotency_token", "none"}}, {{"a", png}}, 400, R"({"BadInput":"no uuid"})"},
      {"", {}, {{"a.zip", "\x1f\x8b\x08 something"}}, 400, R"({"BadInput":"unpermitted mime type: application/gzip"})"},
      {"", {}, {{"a", "plain text"}}, 400, R"({"BadInput":"unknown mimetype: None"})"},
  };
  for (const auto& [endpoint, fields, file, status, answer] : cases) {
    auto response = upload(endpoint, fields, file);
    EXPECT_EQ(response.status, status) << endpoint << answer;
    EXPECT_EQ(response.body, answer);
  }
  // The missing part may have said that the file is private.
  auto whole = form_of({{"uuid_idempotency_token", generate_random_uuid()}}, File{"a.png", png});
  auto cut_off =
      whole.substr(0, whole.size() - 6) + "--b\r\nContent-Disposition: form-data; name=visibility\r\n\r\npri";
  EXPECT_EQ(send("", cut_off).body, R"({"BadInput":"bad request"})");
  EXPECT_EQ(must(Transactor(server.db).fetch_one<uint64_t>("SELECT COUNT(*) FROM media_files")), 0);
}

TEST_F(Uploads, MediaFromOurOwnGeneratorCountAsGenerated) {
  File png{"a", make_picture("png")};
  const std::tuple<std::string_view, File, std::string_view> cases[] = {
      {"/image", png, R"(["inference3rd"])"},
      {"/audio", {"a", make_sound("wav")}, R"(["inference3rd"])"},
      {"/new_video", {"a", make_video("mp4")}, R"(["inference3rd"])"},
      {"/spz", {"a.spz", "\x1f\x8b\x08 splats"}, R"(["upload"])"},
      {"", png, R"(["upload"])"}};
  for (const auto& [endpoint, file, origin] : cases) {
    EXPECT_EQ(upload(endpoint, {{"maybe_generation_provider", "zentile"}}, file).status, 200) << endpoint;
    EXPECT_EQ(newest("origin_category"), origin) << endpoint;
  }
}

TEST_F(Uploads, FileNamesBecomeUtf8) {
  for (auto endpoint : {"", "/spz"}) {
    EXPECT_EQ(upload(endpoint, {}, File{"caf\xe9.spz", "\x1f\x8b\x08 splats"}).status, 200) << endpoint;
    EXPECT_EQ(newest("maybe_origin_filename"), "[\"caf\uFFFD.spz\"]");
  }
}

TEST_F(Uploads, OnlyTheOlderFormsSkipPartsWithoutAName) {
  auto form = [png = make_picture("png")] {
    return "--b\r\n\r\nno name\r\n" + form_of({{"uuid_idempotency_token", generate_random_uuid()}}, File{"a", png});
  };
  EXPECT_EQ(send("", form()).status, 200);
  EXPECT_EQ(send_form("/v1/media_uploads/upload_image", form()).status, 200);
  EXPECT_EQ(send("/image", form()).body, "Content-Disposition header was not found when parsing a \"form-data\" field");
}

TEST_F(Uploads, UseTheLengthOfTheAudioIfTheProbeFindsNone) {
  const std::pair<std::vector<std::string>, int> recordings[] = {
      {{"-f", "lavfi", "-i", "testsrc=size=64x48:rate=10:duration=2"}, 2000},
      {{"-f", "lavfi", "-i", "testsrc=size=64x48:rate=10:duration=2", "-live", "1"}, 1000},
      {{"-live", "1"}, 1000},
      {{}, 1000}};
  for (auto [options, millis] : recordings) {
    options.insert(options.begin(), {"-f", "lavfi", "-i", "sine=duration=1"});
    ASSERT_EQ(upload("", {}, File{"blob", make_media(options, "webm")}).status, 200);
    EXPECT_NEAR(std::atoi(newest("maybe_duration_millis").substr(1).c_str()), millis, 30) << debug(options);
  }
}

// Prices depend on this length, so neither a video's header nor the choice of an endpoint may shorten it.
TEST_F(Uploads, MeasureVideosByTheirFrames) {
  auto mp4 = make_video("mp4");
  auto claiming_less = mp4;
  claiming_less.replace(claiming_less.find("mdhd") + 20, 4, std::string("\0\0\0\1", 4));  // the duration
  auto with_a_second_of_sound = [](std::vector<std::string> options, std::string_view ending) {
    options.insert(options.begin(), {"-f", "lavfi", "-i", "testsrc=size=64x48:rate=10:duration=2", "-f", "lavfi", "-i",
                                     "sine=duration=1"});
    return make_media(options, ending);
  };
  const std::tuple<std::string_view, std::string, std::string_view> cases[] = {
      {"/new_video", mp4, "[2000]"},
      {"/new_video", claiming_less, "[2000]"},
      {"", with_a_second_of_sound({"-live", "1"}, "webm"), "[2000]"},
      {"/video", with_a_second_of_sound({"-use_editlist", "0"}, "mp4"), "[2000]"},  // its first frame comes late
      {"/audio", mp4, "[2000]"},
      // Only the first 10,000 frames are read. A video with more of them counts as at least a minute.
      {"", make_media({"-f", "lavfi", "-i", "color=size=16x16:rate=10001:duration=1", "-preset", "ultrafast"}, "mp4"),
       "[60000]"},
      {"/image", make_picture("png"), "[null]"},
  };
  for (const auto& [endpoint, film, millis] : cases) {
    auto response = upload(endpoint, {}, File{"a", film});
    ASSERT_EQ(response.status, 200) << endpoint << response.body;
    EXPECT_EQ(newest("maybe_measured_millis"), millis) << endpoint;
  }
}

TEST_F(Uploads, TrimVideosAndKeepTheOriginal) {
  thumbnails.answer("POST", "/tasks", {.status = 200});
  auto ben = make_user(server.db, {.username = "ben", .columns = {{"maybe_feature_flags", "use_qt"}}});
  auto mov = make_video("mov");
  auto columns =
      "media_type, maybe_mime_type, maybe_public_bucket_extension, maybe_duration_millis, "
      "is_intermediate_system_file, maybe_scene_source_media_file_token";
  // Waits for the requests for the newest file. Requests that an earlier test caused may arrive here, too.
  auto thumbnail_tasks = [&] {
    auto token = newest("token");
    std::vector<ReceivedRequest> tasks;
    eventually([&, id = token.substr(1, token.size() - 2)] {
      tasks = thumbnails.requests();
      std::erase_if(tasks, [&](const auto& task) { return !task.body.contains(id); });
      return tasks.size() == 2;
    });
    return tasks;
  };

  auto response = upload("/new_video", {}, File{"a", mov}, server.signed_in(ben));
  ASSERT_EQ(response.status, 200) << response.body;
  EXPECT_EQ(newest(columns), R"(["mov", "video/quicktime", ".mov", 2000, 0, null])");
  EXPECT_THAT(thumbnail_tasks().at(0).body, HasSubstr("\"type\":\"video/quicktime\""));

  testing::internal::CaptureStderr();
  response =
      upload("/new_video", {{"maybe_trim_end_millis", "500"}, {"maybe_scene_source_media_file_token", "m_scene"}},
             File{"a", mov}, server.signed_in(ben));
  auto log = testing::internal::GetCapturedStderr();
  ASSERT_EQ(response.status, 200) << response.body;
  EXPECT_EQ(newest(columns), R"(["mp4", "video/mp4", ".mp4", 500, 1, "m_scene"])");
  std::smatch original;
  ASSERT_TRUE(
      std::regex_search(log, original, std::regex("original sibling to bucket path: .*(_original\\w{32}.mov)")));
  EXPECT_TRUE(object(original[1]) == mov);
  EXPECT_FALSE(object("_original.mov"));
  auto tasks = thumbnail_tasks();
  ASSERT_EQ(tasks.size(), 2);
  EXPECT_THAT(tasks[0].body, HasSubstr("\"type\":\"video/mp4\""));
}

// Each endpoint must keep the chosen visibility, store a repeated request only once, and remove from the file where it
// was taken. Add new endpoints here.
TEST_F(Uploads, ProtectTheirOwnerAtEveryEndpoint) {
  struct Case {
    File file;
    std::vector<std::string_view> endpoints;
    bool names_place = false;
  };
  const Case cases[] = {
      {{"a.mp4", make_media({"-f", "lavfi", "-i", "testsrc=duration=1", "-metadata", "location=+52-013/"}, "mp4")},
       {"", "/audio", "/new_video", "/video"},
       true},
      {{"a.jpg", make_geotagged_photo()},
       {"/image", "/new_engine_asset", "/new_scene", "/project/editor_2d/new", "/project/mood_board/new",
        "/project/scene_3d/new", "/project/video_timeline/new", "/scene_snapshot"},
       true},
      {{"a.spz", "\x1f\x8b\x08 splats"}, {"/spz"}},
      {{"a.zip", make_zip({{"a.pmx", "a model"}})}, {"/pmx"}},
      {{"a.zip", make_zip({{"1.png", make_picture("png")}})}, {"/studio_shot"}},
  };
  auto headers = server.signed_in(make_user(server.db, {.username = "mod", .role = "mod"}));
  for (const auto& [file, endpoints, names_place] : cases) {
    auto without_place = file.bytes;
    remove_geotags_from_bytes(without_place);
    EXPECT_EQ(without_place != file.bytes, names_place);
    for (auto endpoint : endpoints) {
      SCOPED_TRACE(endpoint);
      const Fields fields{{"uuid_idempotency_token", generate_random_uuid()},
                          {"engine_category", "image_plane"},
                          {"maybe_visibility", "hidden"},
                          {"visibility", "hidden"}};  // the name in the older forms
      auto response = upload(endpoint, fields, file, headers);
      ASSERT_EQ(response.status, 200) << response.body;
      EXPECT_EQ(newest("creator_set_visibility, maybe_creator_user_token"), R"(["hidden", "user_mod"])");
      EXPECT_THAT(upload(endpoint, fields, file, headers).body, HasSubstr("idempotency token"));
      if (!names_place) continue;
      EXPECT_TRUE(object() == without_place);
      EXPECT_EQ(newest("checksum_sha2"), fmt::format(R"(["{}"])", sha256_hash_bytes(without_place)));
    }
  }
}

TEST_F(Uploads, RejectATrimThatLeavesNothing) {
  const File film{"a", make_video("mp4")};
  Fields fields{{"uuid_idempotency_token", generate_random_uuid()},
                {"maybe_trim_start_millis", ""},
                {"maybe_trim_end_millis", "18446744073709551615"}};
  for (auto start : {"1990", "18446744073709551614"}) {
    fields[1].second = start;
    auto response = upload("/new_video", fields, film);
    EXPECT_EQ(response.status, 400);
    EXPECT_EQ(response.body, R"({"BadInput":"The resulting video would have no pictures or sound"})") << start;
  }
  fields[1].second = "1900";
  EXPECT_EQ(upload("/new_video", fields, film).status, 200) << "the token must still be unused";
  EXPECT_EQ(newest("maybe_measured_millis"), "[100]") << "one frame is left";
}

TEST_F(Uploads, AreStoredEvenIfTheClientDisconnects) {
  const File film{"a", make_video("mp4")};
  for (auto endpoint : {"", "/audio", "/new_video", "/project/scene_3d/new"}) {
    DisconnectedClient client;
    EXPECT_EQ(upload(endpoint, {}, film, server.signed_in(ann)).status, 200) << endpoint;
    EXPECT_EQ(newest("maybe_measured_millis"), "[2000]") << endpoint;
  }
}

TEST_F(Uploads, CanBeRepeatedIfTheClientDisconnectsWhileAVideoIsMade) {
  const std::tuple<std::string_view, Fields, File> cases[] = {
      {"/new_video", {{"maybe_trim_end_millis", "500"}}, {"a", make_video("mp4")}},
      {"/studio_shot", {}, {"a.zip", make_zip({{"1.png", make_picture("png")}})}}};
  for (auto [endpoint, fields, file] : cases) {
    fields.emplace_back("uuid_idempotency_token", generate_random_uuid());
    auto send = [&] { return upload(endpoint, fields, file, server.signed_in(ann)); };
    {
      DisconnectedClient client;
      EXPECT_EQ(send().status, 500) << endpoint;
    }
    EXPECT_EQ(send().status, 200) << endpoint;
    EXPECT_EQ(send().body, R"({"BadInput":"invalid idempotency token"})") << endpoint;
  }
}

TEST_F(Uploads, IdentifyTheirUploader) {
  File png{"a.png", make_picture("png")};
  auto ben = make_user(server.db, {.username = "ben", .columns = {{"is_banned", true}}});
  EXPECT_EQ(upload("", {}, png, server.signed_in(ben)).body, R"({"NotAuthorizedVerbose":"user is banned"})");
  EXPECT_EQ(upload("/video", {}, png, server.signed_in(ben)).body, R"("NotAuthorized")");

  // The Authorization header takes precedence over the session, but the older video endpoint ignores it.
  auto headers = server.signed_in(ann);
  headers.add("Authorization", "Bearer zentile_api_1");
  EXPECT_EQ(upload("", {}, png, headers).body, R"("NotAuthorized")");
  EXPECT_EQ(upload("/video", {}, File{"a", make_video("mp4")}, headers).status, 200);
  EXPECT_EQ(newest("maybe_creator_user_token"), R"(["user_ann"])");

  EXPECT_EQ(upload("/image", {}, png, server.visitor(AnonymousVisitorTrackingToken("avt_1"))).status, 200);
  EXPECT_EQ(newest("maybe_creator_user_token, maybe_creator_anonymous_visitor_token, creator_set_visibility"),
            R"([null, "avt_1", "public"])");

  Fields again{{"uuid_idempotency_token", generate_random_uuid()}};
  EXPECT_EQ(upload("", again, File{"a", "plain text"}).status, 400);
  EXPECT_EQ(upload("", again, png).body, R"({"BadInput":"invalid idempotency token"})");

  counts_for_limits = true;
  for (int i = 0; i < 4; ++i) EXPECT_EQ(upload("", {}, png).status, 200);
  for (auto endpoint : {"", "/audio", "/new_engine_asset", "/new_scene", "/new_video", "/saved_scene/m_1",
                        "/scene_snapshot", "/spz", "/video"}) {
    auto limited = upload(endpoint, {{"engine_category", "object"}}, png);
    EXPECT_EQ(limited.status, 429) << endpoint;
    EXPECT_EQ(limited.body, R"("RateLimited")");
  }
  for (auto unlimited : {"/image", "/project/mood_board/new"}) EXPECT_EQ(upload(unlimited, {}, png).status, 200);
  for (int i = 0; i < 7; ++i) EXPECT_EQ(upload("", {}, png, server.signed_in(ann)).status, i < 6 ? 200 : 429);
}

TEST_F(Uploads, BelongToTheOwnerOfAnApiKey) {
  server.db.insert("api_keys", {{"owner_user_token", ann}, {"api_key", mysql_queries::stored_credential("key_ann")}});
  EXPECT_EQ(upload("/image", {}, File{"a.png", make_picture("png")}, {{"Authorization", "Bearer key_ann"}}).status,
            200);
  // The visibility that ann prefers applies only to her sessions.
  EXPECT_EQ(newest("maybe_creator_user_token, creator_set_visibility"), R"(["user_ann", "public"])");
}

TEST_F(Uploads, OnlyJoinABatchThatTheirUploaderBegan) {
  struct Client {
    std::string_view name;
    http::Headers headers;
  };
  auto program = [&](std::string_view name, const UserToken& owner) -> Client {
    server.db.insert("api_keys", {{"owner_user_token", owner}, {"api_key", mysql_queries::stored_credential(name)}});
    return {name, {{"Authorization", fmt::format("Bearer {}", name)}}};
  };
  auto ben = make_user(server.db);
  const Client nobody{"nobody"}, anns{"ann", server.signed_in(ann)}, bens{"ben", server.signed_in(ben)},
      anns_program = program("anns_program", ann), bens_program = program("bens_program", ben),
      visitor{"visitor", server.visitor(AnonymousVisitorTrackingToken("avt_1"))},
      other_visitor{"other visitor", server.visitor(AnonymousVisitorTrackingToken("avt_2"))},
      signed_up{"the visitor after signing up",
                {{"Cookie", fmt::format("{}; {}", *visitor.headers.get("Cookie"), *anns.headers.get("Cookie"))}}};
  const std::tuple<const Client&, const Client&, bool> cases[] = {
      {anns, anns, true},
      {anns, anns_program, true},
      {anns_program, anns, true},
      {anns, bens, false},
      {anns, nobody, false},
      {anns_program, bens_program, false},
      {anns_program, nobody, false},
      {visitor, visitor, true},
      {visitor, signed_up, true},
      {signed_up, visitor, true},
      {visitor, other_visitor, false},
      {visitor, bens, false},
      {nobody, nobody, true},  // perhaps the same program, which has no cookies
      {nobody, bens, false},
  };
  const File png{"a.png", make_picture("png")};
  for (const auto& [first, second, joins] : cases) {
    SCOPED_TRACE(fmt::format("{}, then {}", first.name, second.name));
    const auto batch = BatchGenerationToken::generate().text, in_batch = fmt::format(R"(["{}"])", batch);
    EXPECT_EQ(upload("/image", {{"maybe_batch_token", batch}}, png, first.headers).status, 200);
    EXPECT_EQ(newest("maybe_batch_token"), in_batch);
    EXPECT_EQ(upload("/image", {{"maybe_batch_token", batch}}, png, second.headers).status, 200);
    EXPECT_EQ(newest("maybe_batch_token"), joins ? in_batch : "[null]");
  }
}

TEST_F(Uploads, InsertNoRowWhenTheBucketFails) {
  SetEnvironment missing("PUBLIC_BUCKET_NAME", "no-such-bucket");
  server.state->public_bucket = must(bucket_from_env("PUBLIC_BUCKET_NAME"));
  auto refused = upload("/image", {}, File{"a.png", make_picture("png")});
  EXPECT_EQ(refused.status, 500);
  EXPECT_EQ(refused.body, R"("ServerError")");
  EXPECT_EQ(must(Transactor(server.db).fetch_one<int>("SELECT COUNT(*) FROM media_files")), 0);
}
