// Tests of uploads that arrive as a zip archive.
#include "tests/testing/archives.h"

#include <thread>

#include "lib/ffmpeg_utils/ffprobe/ffprobe.h"
#include "lib/files/media/geotags.h"
#include "lib/hashing/hashing.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/upload_testing.h"
#include "tests/testing/media.h"

class ArchiveUploads : public Uploads {
 protected:
  // Set up after Uploads, whose server.db it needs, since a base class is constructed first. The
  // role matters for /pmx, which refuses ann.
  UserToken mod = make_user(server.db, {.username = "mod", .role = "mod"});
};

TEST_F(ArchiveUploads, FramesBecomeAVideo) {
  auto png = make_picture("png");
  // Just the two pictures in the folder a count as frames: the text file and the __MACOSX entry,
  // which isn't a picture despite its name, are left out. At 2 frames a second that makes the 1000
  // milliseconds expected below.
  auto zip = make_zip({{"a/2.png", png}, {"a/1.png", png}, {"notes.txt", "text"}, {"__MACOSX/a/1.png", "text"}});
  auto headers = server.signed_in(ann);
  // Makes the server keep the uploaded archive beside the film, which is checked below. The test
  // of parallel uploads doesn't send this header and finds no archive.
  headers.add("toggle-trace-pane", "");
  auto response = upload("/studio_shot", {{"maybe_frame_rate_fps", "2"}}, File{"a.zip", zip}, headers);
  ASSERT_EQ(response.status, 200) << response.body;
  EXPECT_EQ(newest("media_class, media_type, maybe_mime_type, maybe_duration_millis, maybe_frame_width, "
                   "origin_category, origin_product_category, is_user_upload, is_intermediate_system_file, "
                   "creator_set_visibility, maybe_creator_category_synthetic_id"),
            R"(["video", "mp4", "video/mp4", 1000, 80, "studio", "studio", 1, 1, "public", 1])");
  // ffprobe is given a path to read, so the stored bytes are written to a temporary file first.
  auto film = must(TemporaryFile::create(object().value()));
  auto pixels = ffmpeg_utils::run_ffprobe({"-v", "error", "-show_entries", "stream=pix_fmt", "-of", "csv=p=0"},
                                          {film.path(), ffmpeg_utils::video_containers});
  EXPECT_EQ(pixels->output, "yuv420p\n") << "browsers don't play films in other formats";
  EXPECT_TRUE(object(".zip") == zip);

  // In turn: the case of the extension matters, the bytes must be a zip whatever the name says, no
  // entry may lead out of the archive, and there must be a frame inside.
  const std::pair<File, std::string_view> refused[] = {
      {{"a.ZIP", zip}, R"({"BadInput":"unsupported file extension. Must be zip."})"},
      {{"a.zip", png}, R"({"ServerErrorVerbose":"invalid archive file"})"},
      {{"a.zip", make_zip({{"../a.png", png}})}, R"({"ServerErrorVerbose":"file error"})"},
      {{"a.zip", make_zip({{"a.txt", png}})}, R"("ServerError")"}};
  for (const auto& [file, answer] : refused) EXPECT_EQ(upload("/studio_shot", {}, file, headers).body, answer);
  EXPECT_EQ(upload("/studio_shot", {}, File{"a.zip", zip}).body, R"("NotAuthorized")");

  // A ban takes effect at once, although ann's session is still cached.
  EXPECT_EQ(upload("/image", {}, File{"a.png", png}, headers).status, 200);
  // The image upload just above succeeds with these same headers, so the refusal that follows
  // comes from the ban.
  must(Transactor(server.db).execute("UPDATE users SET is_banned = TRUE WHERE username = 'ann'"));
  EXPECT_EQ(upload("/studio_shot", {}, File{"a.zip", zip}, headers).body, R"("NotAuthorized")");
}

// In the archive, 8,000 frames may share the bytes of a single one. On disk they can't.
TEST_F(ArchiveUploads, OnlyTwoUploadsUnpackFramesAtOnce) {
  // With a directory of its own, unpacked() counts just the uploads of this test. It's declared
  // before the threads, which are joined before it goes away.
  auto temporary = must(ScopedTempDirCreator::auto_setup().new_tempdir("uploads"));
  server.state->temp_dirs = ScopedTempDirCreator(temporary.path());
  // Works in two steps, since uploads come and go during a scan. One might be seen, finish, and
  // make room for another that is seen too, giving 3 although only 2 ran at once. Whatever still
  // exists in the second step also existed when the scan ended, so the count is true of one
  // moment.
  auto unpacked = [&] {
    std::vector<std::filesystem::path> seen;
    // An upload's directory may vanish between being listed and being opened. With an error code
    // that gives an empty range instead of an exception.
    std::error_code gone;
    for (const auto& upload : std::filesystem::directory_iterator(temporary.path()))
      for (const auto& entry : std::filesystem::directory_iterator(upload.path(), gone))
        if (entry.path().filename().string().starts_with("frames")) seen.push_back(entry.path());
    return std::ranges::count_if(seen, [](const auto& path) { return std::filesystem::exists(path); });
  };
  auto zip = make_zip({{"1.png", make_picture("png")}});
  constexpr int all = 8;
  std::atomic<int> done = 0;
  std::vector<std::thread> uploads;
  for (int i = 0; i < all; ++i)
    uploads.emplace_back([&, headers = server.signed_in(ann)] {
      EXPECT_EQ(upload("/studio_shot", {}, File{"a.zip", zip}, headers).status, 200);
      // Reached even when the check above fails, since EXPECT_EQ doesn't return. If it were
      // skipped, the loop below would never end.
      ++done;
    });
  std::ptrdiff_t most = 0;
  while (done < all) most = std::max(most, unpacked());
  for (auto& upload : uploads) upload.join();
  // A higher number would mean that the limit doesn't hold, a lower one that two uploads were
  // never seen unpacking together.
  EXPECT_EQ(most, 2);
  EXPECT_FALSE(object(".zip")) << "the archive is only kept for debugging";
}

TEST_F(ArchiveUploads, ModelsAreStoredWithTheirTextures) {
  // The blank title is stored as null, and the category expression shows up as the animation type
  // ar_kit.
  Fields fields{{"engine_category", "expression"}, {"maybe_title", " "}};
  // Carries a location, which must be gone from the stored texture. The same removal is applied to
  // this copy before the two are compared.
  auto photo = make_geotagged_photo();
  // One texture name has a backslash and an accent written as a separate character. It's stored
  // under that very name, relative to the model's folder.
  File file{
      "a.zip",
      make_zip({{"doll/doll.pmx", "the model"}, {"doll/tex/a.jpg", photo}, {"doll/tex\\e\u0301.png", "another"}})};
  EXPECT_EQ(upload("/pmx", fields, file, server.signed_in(ann)).body, R"("NotAuthorized")");
  auto response = upload("/pmx", fields, file, server.signed_in(mod));
  ASSERT_EQ(response.status, 200) << response.body;
  // Size and checksum are those of the model, not of the archive: the model's text is 9 bytes
  // long.
  EXPECT_EQ(newest("media_class, media_type, maybe_animation_type, maybe_title, file_size_bytes, checksum_sha2, "
                   "maybe_creator_user_token, is_user_upload"),
            fmt::format(R"(["mesh", "pmx", "ar_kit", null, 9, "{}", "user_mod", 1])", sha256_hash_bytes("the model")));
  EXPECT_EQ(object(), "the model");
  remove_geotags_from_bytes(photo);
  EXPECT_TRUE(object_beside("tex/a.jpg") == photo) << "says where it was taken";
  EXPECT_EQ(object_beside("tex\\e\u0301.png"), "another");

  // An archive without a model is refused, and so is one with two dots in a path, even where
  // doll/../a would stay inside the archive.
  const std::pair<File, std::string_view> refused[] = {
      {{"a.pmx", "the model"}, R"({"BadInput":"unsupported file extension. Must be zip or pmx."})"},
      {{"a.zip", make_zip({{"a.png", ""}})}, R"({"ServerErrorVerbose":"no pmx files"})"},
      {{"a.zip", make_zip({{"doll/a.pmx", ""}, {"doll/../a", ""}})}, R"({"ServerErrorVerbose":"file error"})"}};
  for (const auto& [file, answer] : refused)
    EXPECT_EQ(upload("/pmx", fields, file, server.signed_in(mod)).body, answer);
}
