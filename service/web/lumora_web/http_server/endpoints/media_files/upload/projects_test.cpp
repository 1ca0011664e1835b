// Tests of the editors' documents and of files for the 3D engine.
#include "lib/hashing/hashing.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/upload_testing.h"
#include "tests/testing/media.h"

// Sends requests as the user ann by default, and compares the newest row and the stored object
// with what a test expects.
class ProjectUploads : public Uploads {
 protected:
  // Goes by the id, so it finds the row inserted last. A replacement updates its row in place and
  // doesn't change the result.
  std::string token_of_newest() {
    return must(Transactor(server.db).fetch_one<std::string>("SELECT token FROM media_files ORDER BY id DESC LIMIT 1"));
  }
  http::Headers headers = server.signed_in(ann);
  // The expected JSON arrays list their values in this order, so a change here has to be made in
  // each of them.
  const char* columns =
      "media_class, media_type, maybe_project_type, maybe_public_bucket_prefix, "
      "maybe_public_bucket_extension, maybe_engine_category, maybe_title, creator_set_visibility, "
      "is_intermediate_system_file";
};

TEST_F(ProjectUploads, AreStoredAndReplacedUnderTheirToken) {
  // `created` and `updated` are the expected values of `columns` after each of the two requests.
  // `updated` is empty if the replacement changes none of them; only /saved_scene/ does, by
  // turning the prefix scene_ into upload_.
  struct Case {
    std::string_view create, update;
    Fields fields;
    std::string_view created, updated;
  };
  // Titles are trimmed: " " is stored as null and " a " as "a". Without a visibility the row
  // becomes private, except that a snapshot is hidden and marked as an intermediate file.
  const Case cases[] = {
      {"/project/scene_3d/new",
       "/project/scene_3d/update/",
       {{"maybe_title", " "}},
       R"(["project", "scene_json", "scene_3d", "scene_", ".scn.json", null, null, "private", 0])",
       ""},
      {"/project/editor_2d/new",
       "/project/editor_2d/update/",
       {{"maybe_title", " a "}, {"maybe_visibility", "hidden"}},
       R"(["project", "editor_json", "editor_2d", "zentile_", ".editor.json", null, "a", "hidden", 0])",
       ""},
      {"/project/mood_board/new",
       "/project/mood_board/update/",
       {},
       R"(["project", "mood_json", "mood_board", "zentile_", ".mood.json", null, null, "private", 0])",
       ""},
      {"/project/video_timeline/new",
       "/project/video_timeline/update/",
       {},
       R"(["project", "timeline_json", "video_timeline", "zentile_", ".timeline.json", null, null, "private", 0])",
       ""},
      {"/new_scene",
       "/saved_scene/",
       {},
       R"(["project", "scene_json", "scene_3d", "scene_", ".scn.json", "scene", null, "private", 0])",
       R"(["project", "scene_json", "scene_3d", "upload_", ".scn.json", "scene", null, "private", 0])"},
      {"/scene_snapshot",
       "/saved_scene/",
       {{"maybe_title", "a"}},
       R"(["project", "scene_json", "scene_3d", "scene_", ".scn.json", "scene", "a", "hidden", 1])",
       R"(["project", "scene_json", "scene_3d", "upload_", ".scn.json", "scene", "a", "hidden", 1])"},
  };
  for (const auto& [create, update, fields, created, updated] : cases) {
    auto response = upload(create, fields, File{"a", "{}"}, headers);
    ASSERT_EQ(response.status, 200) << create << response.body;
    EXPECT_EQ(newest(columns), created);
    EXPECT_EQ(object(), "{}");

    auto token = token_of_newest();
    // The contents are deliberately not JSON, to show that a document is stored without being
    // parsed.
    auto saved = upload(fmt::format("{}{}", update, token), {}, File{"a", "no JSON"}, headers);
    // The response contains the token, so equal bodies mean that the document kept it.
    EXPECT_EQ(saved.body, response.body);
    EXPECT_EQ(newest(columns), updated.empty() ? created : updated);
    // "no JSON" has 7 bytes. Size and checksum have to follow the new contents, although the row
    // is the old one.
    EXPECT_EQ(newest("maybe_mime_type, file_size_bytes, checksum_sha2"),
              fmt::format(R"(["application/json", 7, "{}"])", sha256_hash_bytes("no JSON")));
    EXPECT_EQ(object(), "no JSON");

    // Pages send an empty file to use up the idempotency token of a save that may still arrive.
    Fields late_save{{"uuid_idempotency_token", generate_random_uuid()}};
    // Both rounds send the same idempotency token. The empty file is refused, but only after its
    // token was spent, so "late" is refused as well although it has contents. The document stays
    // as it was both times.
    for (std::string content : {"", "late"}) {
      EXPECT_EQ(upload(fmt::format("{}{}", update, token), late_save, File{"a", content}, headers).status, 400);
      EXPECT_EQ(object(), "no JSON");
    }
    // Only a replacement refuses an empty file. A new document may be empty, since there are no
    // earlier contents to lose.
    EXPECT_EQ(upload(create, fields, File{"a", ""}, headers).status, 200);
  }
}

TEST_F(ProjectUploads, KeepTheSaveThatBeganLater) {
  // The type differs from the scene_json that new scenes get, so the check below would notice if a
  // save overwrote it.
  make_media_file(server.db, {{"maybe_creator_user_token", "user_ann"}, {"media_type", "scene_ron"}},
                  MediaFileToken("m_scene"));
  EXPECT_EQ(upload("/saved_scene/m_scene", {}, File{"a", "newer"}, headers).status, 200);
  // The second request arrives later but claims to have begun 10 seconds earlier, like a save that
  // was held up on its way.
  auto a_while_ago = runtime::Clock::now() - std::chrono::seconds(10);
  auto older = form_of({{"uuid_idempotency_token", generate_random_uuid()}}, File{"a", "older"});
  // This request doesn't go through upload, because it has to set its starting time. It therefore
  // names the boundary itself, which must be the one that form_of writes.
  headers.add("Content-Type", "multipart/form-data; boundary=b");
  // An outdated save isn't an error for its sender: it gets 200, and its contents are ignored.
  EXPECT_EQ(server.ask("POST", "/v1/media_files/upload/saved_scene/m_scene", headers, older, a_while_ago).status, 200);
  EXPECT_EQ(object(), "newer");
  EXPECT_EQ(newest("media_type"), R"(["scene_ron"])") << "old scenes keep their type";

  // Without this column the update of the row fails, which is how the test reaches the server
  // error.
  must(Transactor(server.db).execute("ALTER TABLE media_files RENAME COLUMN maybe_saved_at TO gone"));
  EXPECT_EQ(upload("/saved_scene/m_scene", {}, File{"a", "lost"}, headers).status, 500);
  // Restores the table for later queries. The check above is an EXPECT, which lets the test go on
  // to this line even if it fails.
  must(Transactor(server.db).execute("ALTER TABLE media_files RENAME COLUMN gone TO maybe_saved_at"));
}

TEST_F(ProjectUploads, AreMeasuredIfTheyAreVideos) {
  // The row starts with a duration that neither upload has, so a value left over from before would
  // be noticed.
  make_media_file(server.db, {{"maybe_creator_user_token", "user_ann"}, {"maybe_measured_millis", 1}},
                  MediaFileToken("m_film"));
  // 20 frames at 10 per second last 2 seconds, hence the 2000 milliseconds below.
  auto film = make_media({"-f", "lavfi", "-i", "testsrc=size=64x48:rate=10:duration=2"}, "mp4");
  // The order matters: "{}" follows the film to show that contents without a duration reset the
  // column to null instead of keeping 2000.
  for (const auto& [bytes, millis] : {std::pair(film, "[2000]"), {"{}", "[null]"}}) {
    EXPECT_EQ(upload("/saved_scene/m_film", {}, File{"a", bytes}, headers).status, 200);
    EXPECT_EQ(newest("maybe_measured_millis"), millis);
  }
}

TEST_F(ProjectUploads, AreReplacedByTheirOwnersOnly) {
  File file{"a", "{}"};
  // Makes a file that belongs to ann, so that the cases fail for the reason they name and not for
  // a missing owner.
  auto row = [&](std::string token, Columns more) {
    more.push_back({"maybe_creator_user_token", "user_ann"});
    make_media_file(server.db, with_defaults(std::move(more), {{"media_type", "scene_json"}}), MediaFileToken(token));
  };
  // Has no project type. The cases expect it to count as a scene_3d project, but not as a
  // mood_board.
  row("m_old_scene", {});
  // Its media type is that of a scene, yet the cases treat it as a mood board, so the project type
  // takes precedence.
  row("m_mood", {{"maybe_project_type", "mood_board"}});
  row("m_deleted", {{"maybe_project_type", "mood_board"}, {"user_deleted_at", "2024-01-01 00:00:00"}});
  // Has neither a user nor a visitor as its owner. A request that has neither must not match it
  // merely because both sides are empty.
  make_media_file(server.db, {{"media_type", "scene_json"}}, MediaFileToken("m_nobodys"));
  make_media_file(server.db, {{"media_type", "scene_json"}, {"maybe_creator_anonymous_visitor_token", "avt_1"}},
                  MediaFileToken("m_visitors"));
  auto ben = server.signed_in(make_user(server.db, {.username = "ben"}));

  // Refers to the headers instead of copying them, so they have to be declared before the cases
  // and outlive them.
  struct Case {
    std::string_view path;
    const http::Headers& headers;
    int status;
    std::string_view answer;
  };
  const http::Headers anonymous, other_visitor = server.visitor(AnonymousVisitorTrackingToken("avt_2"));
  Fields token{{"uuid_idempotency_token", generate_random_uuid()}};  // earlier rejections don't spend it
  // The order matters, because all cases share one token. It survives the refusals until the
  // scene_3d update of m_old_scene spends it; the last two cases repeat it and get 400 from both
  // families of endpoints.
  const Case cases[] = {
      {"/project/editor_2d/update/m_mood", headers, 400, "media file is not a editor_2d project"},
      {"/project/mood_board/update/m_old_scene", headers, 400, "media file is not a mood_board project"},
      {"/project/mood_board/update/m_mood", ben, 401, "Unauthorized"},
      {"/project/mood_board/update/m_deleted", headers, 404, "Not Found"},
      {"/project/scene_3d/update/m_nobodys", anonymous, 401, "Unauthorized"},
      {"/project/scene_3d/update/m_visitors", other_visitor, 401, "Unauthorized"},
      {"/saved_scene/m_old_scene", ben, 401, R"({"NotAuthorizedVerbose":"user tokens do not match"})"},
      {"/saved_scene/m_nobodys", anonymous, 401, R"({"NotAuthorizedVerbose":"anonymous visitor tokens do not match"})"},
      {"/saved_scene/m_visitors", other_visitor, 401, "anonymous visitor tokens do not match"},
      {"/saved_scene/m_deleted", headers, 404, R"({"NotFoundVerbose":"media file not found with that token"})"},
      {"/project/scene_3d/update/m_old_scene", headers, 200, "m_old_scene"},
      {"/project/scene_3d/update/m_old_scene", headers, 400, "invalid or duplicate idempotency token"},
      {"/saved_scene/m_old_scene", headers, 400, "invalid idempotency token"},
  };
  for (const auto& [path, sender, status, answer] : cases) {
    auto response = upload(path, token, file, sender);
    EXPECT_EQ(response.status, status) << path;
    // Looks for a part of the body, since the endpoints wrap their messages differently.
    EXPECT_THAT(response.body, testing::HasSubstr(answer));
  }
  // The visitor who owns the file may replace it without an account. The spent token isn't sent
  // again.
  for (auto path : {"/project/scene_3d/update/m_visitors", "/saved_scene/m_visitors"})
    EXPECT_EQ(upload(path, {}, file, server.visitor(AnonymousVisitorTrackingToken("avt_1"))).status, 200) << path;
}

TEST_F(ProjectUploads, AssetsMustFitTheirPurpose) {
  // `outcome` is the stored row if the upload is accepted, and otherwise the message of the
  // BadInput error.
  struct Case {
    std::string name, category;
    Fields fields;
    std::string_view outcome;
  };
  // Extensions have to match exactly: MODEL.GLB gets this message although glb is listed, and so
  // does a name that ends with a dot. A bare ".glb" counts as a name without an extension.
  const std::string unsupported =
      "unsupported file extension. Must be bvh, glb, gltf, fbx, csv (for expressions), or jpg, png, gif (for "
      "image_plane), or mp4 (for video_plane).";
  // An expression gets ar_kit whatever the client sends, so face.csv loses its mixamo, and
  // photo.png is refused for an animation type that the client never sent. A duration of 0 counts
  // as missing for an animation but as present for an image. 18446744073709551615 is the largest
  // unsigned 64-bit number, which a signed column or conversion would spoil.
  const Case cases[] = {
      {"rig.fbx",
       "image_plane",
       {{"maybe_animation_type", "mixamo"}},
       R"(["mesh", "fbx", "application/octet-stream", ".fbx", "mixamo", null])"},
      {"face.csv",
       "expression",
       {{"maybe_animation_type", "mixamo"}},
       R"(["dimensional", "vmd", "application/octet-stream", ".csv", "ar_kit", null])"},
      {"photo.png", "image_plane", {}, R"(["image", "png", "image/png", ".png", null, null])"},
      {"clip.mp4",
       "video_plane",
       {{"maybe_duration_millis", "5"}},
       R"(["video", "mp4", "video/mp4", ".mp4", null, 5])"},
      {"a.bvh", "animation", {{"maybe_duration_millis", "0"}}, "duration_millis must be supplied for animations"},
      {"a.bvh",
       "animation",
       {{"maybe_duration_millis", "18446744073709551615"}},
       R"(["dimensional", "bvh", "application/octet-stream", ".bvh", null, 18446744073709551615])"},
      {"face.csv", "object", {}, "CSV files are only allowed for expressions."},
      {"photo.png", "expression", {}, "Image files cannot have an animation type."},
      {"photo.png", "image_plane", {{"maybe_duration_millis", "0"}}, "Image files cannot have a duration"},
      {"photo.jpeg", "object", {}, "Image files are only allowed for image_plane."},
      {"photo.jpeg", "image_plane", {}, unsupported},
      {"clip.mp4", "object", {}, "Video files are only allowed for video_plane."},
      {"MODEL.GLB", "object", {}, unsupported},
      {"model.", "object", {}, unsupported},
      {".glb", "object", {}, "no file extension"},
  };
  for (const auto& [name, category, fields, outcome] : cases) {
    auto sent = fields;
    sent.push_back({"engine_category", category});
    auto response = upload("/new_engine_asset", sent, File{name, "asset"}, headers);
    // The row is read only after a success, because a refused upload leaves the row of an earlier
    // case as the newest.
    if (response.status == 200)
      EXPECT_EQ(newest("media_class, media_type, maybe_mime_type, maybe_public_bucket_extension, maybe_animation_type, "
                       "maybe_duration_millis"),
                outcome);
    else EXPECT_EQ(response.body, fmt::format(R"({{"BadInput":"{}"}})", outcome)) << name;
  }
  // This is the a.bvh with the largest duration, since each case after it is refused. An accepted
  // case added behind it would break the next check.
  auto animation =
      must(Transactor(server.db).fetch_one<std::string>("SELECT token FROM media_files ORDER BY id DESC LIMIT 1"));
  // The number must also survive the way back from the database into JSON.
  EXPECT_THAT(server.ask("GET", "/v1/media_files/file/" + animation, headers).body,
              testing::HasSubstr(R"("maybe_duration_millis":18446744073709551615)"));
  // A missing required field is answered with plain text, not with the BadInput object of the
  // cases above.
  EXPECT_EQ(upload("/new_engine_asset", {}, File{"a.glb", "asset"}).body, "Required field is missing: engine_category");
}
