/*
 * Runs the job as a separate program against a test database and a bucket, and judges it from
 * outside: by its log, its alerts, the stored previews, the marked rows and its exit code. The
 * fixture creates videos with their rows, composes the settings, and can put a shell script in
 * front of ffmpeg to control how long it takes. As the job runs alongside the test, a test first
 * waits for a log line, an alert or another visible effect before it checks the rest. Several
 * expectations rely on videos being listed from the highest id down.
 */
#include <gmock/gmock.h>

#include <fstream>

#include "api_clients/cloud_storage/bucket_from_env.h"
#include "lib/easyenv/env.h"
#include "lib/files/scoped_temp_dir.h"
#include "schema/database/mysql_queries/queries/media_files/thumbnails.h"
#include "tests/testing/alerts.h"
#include "tests/testing/health.h"
#include "tests/testing/media.h"
#include "tests/testing/rows.h"

namespace {

using bucket_paths::MediaFileBucketPath;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

class ThumbnailSweep : public testing::Test {
 protected:
  TestDatabase db;
  Alerts alerts;
  ScopedTempDir temp = must(ScopedTempDirCreator::auto_setup().new_tempdir("sweep"));

  static const std::string& valid_video() {
    // Generated once and shared by all tests of the process, since running ffmpeg for each video
    // would take time.
    static const auto bytes = make_media({"-f", "lavfi", "-i", "testsrc=size=80x60:rate=10:duration=1.5"}, ".mp4");
    return bytes;
  }
  void add_row(int64_t id, Columns columns = {}) {
    make_media_file(db, with_defaults(std::move(columns), {{"id", id}, {"media_class", "video"}}),
                    MediaFileToken(fmt::format("m_{}", id)));
  }
  // Without bytes, only the row is created, and the job finds nothing to download. Returns the
  // path of the object in the bucket.
  std::string add_video(int64_t id, const std::optional<std::string>& bytes) {
    auto path = MediaFileBucketPath::generate_new("zentile_", ".mp4");
    // Uploaded before the row exists. A job that is already running could otherwise find the row
    // first and fail to download the video.
    if (bytes) must(must(bucket_from_env("PUBLIC_BUCKET_NAME")).upload_file(path.full_object_path(), *bytes));
    add_row(id, {{"public_bucket_directory_hash", path.object_hash},
                 {"maybe_public_bucket_prefix", path.maybe_prefix},
                 {"maybe_public_bucket_extension", path.maybe_suffix}});
    return path.full_object_path();
  }
  Settings settings(Settings more = {}) const {
    // The defaults go in front, so that a test's own value for the same name comes later and
    // replaces them. The poll interval of an hour keeps an idle job from starting another cycle
    // during the test.
    more.insert(more.begin(), {{"MYSQL_URL", db.url()},
                               {"VIDEO_THUMBNAIL_TEMP_DIR", temp.path() / "work"},
                               {"VIDEO_THUMBNAIL_QUERY_DELAY_MILLIS", "0"},
                               {"VIDEO_THUMBNAIL_POLL_INTERVAL_MILLIS", "3600000"}});
    return alerts.added_to(more);
  }
  // Replaces ffmpeg with a shell script that runs these lines first. The video's path is among the script's arguments.
  Settings ffmpeg_after(std::string_view lines) const {
    auto program = temp.path() / "ffmpeg";
    std::string path = getenv("PATH");
    // The script changes to the temporary folder, so that its lines can leave marker files there.
    // It then restores the PATH, without which exec would find the script itself again instead of
    // the real ffmpeg. The stream is closed at the end of this statement, as Linux refuses to
    // execute a file that is open for writing.
    std::ofstream(program) << fmt::format("#!/bin/sh\ncd '{}'\n{}\nPATH='{}'\nexec ffmpeg \"$@\"\n",
                                          temp.path().string(), lines, path);
    std::filesystem::permissions(program, std::filesystem::perms::owner_all);
    return {{"PATH", temp.path().string() + ":" + path}};
  }
  std::vector<int64_t> marked() const {
    // The 2 has to match thumbnail_version in process_single_media_file.cpp.
    return must(
        Transactor(db).fetch_all<int64_t>("SELECT id FROM media_files WHERE maybe_thumbnail_version = 2 ORDER BY id"));
  }
};

TEST_F(ThumbnailSweep, StoresThreePreviewsPerVideoAndPostponesInvalidVideos) {
  auto video = add_video(1, valid_video());
  add_video(2, "no film");
  add_video(3, std::nullopt);
  add_video(4, valid_video());
  // A page size of 2 spreads the four videos over two pages, each with a valid and a bad one. The
  // long retry delay keeps the bad ones from being tried again while the test runs.
  RunningProgram job("thumbnail_sweep_job", settings({{"VIDEO_THUMBNAIL_PAGE_SIZE", "2"},
                                                      {"VIDEO_THUMBNAIL_CONCURRENCY", "2"},
                                                      {"VIDEO_THUMBNAIL_RETRY_INITIAL_DELAY_MILLIS", "1800000"}}));
  // This comes from the next cycle, in which videos 1 and 4 are no longer listed, and 2 and 3 are
  // still waiting for their retry.
  ASSERT_TRUE(job.wait_for_log("eligible_count=0 backoff_skipped_count=2")) << job.log();
  EXPECT_THAT(marked(), ElementsAre(1, 4));
  EXPECT_THAT(alerts.wait_for("JPG thumbnail generation failed"), HasSubstr("thumbnail FFmpeg failed: exit status"));
  EXPECT_THAT(alerts.wait_for("Video download failed"), HasSubstr("File not found in bucket"));
  EXPECT_EQ(job.stop(), 0);

  // The marks lie within the first 40 bytes. "ANIM" is the chunk that only an animated WebP has.
  // The JPG and the GIF are uploaded without a content type and get the general one.
  for (auto [ending, mark, type] :
       {std::tuple("jpg", "\xff\xd8\xff", "application/octet-stream"),
        std::tuple("gif", "GIF89a", "application/octet-stream"), std::tuple("webp", "ANIM", "image/webp")}) {
    auto url = fmt::format("{}{}-thumb.{}", must(get_env_string_required("MEDIA_BUCKET_URL")), video, ending);
    auto preview = must(http::fetch({.url = url}));
    EXPECT_THAT(preview.body.substr(0, 40), HasSubstr(mark));
    EXPECT_EQ(preview.headers.get("Content-Type"), type);
  }
  // The folder of each download has to be gone, including those of the failed attempts.
  EXPECT_TRUE(std::filesystem::is_empty(temp.path() / "work"));
  EXPECT_THAT(job.log(), HasSubstr("Processed 2 video thumbnail(s) this cycle."));
  EXPECT_THAT(job.log(), HasSubstr(R"({"media_file_token":"m_2","stage":"jpg_generation","success":false,)"));
  // "[^}]*" keeps the match within one JSON record. At most five digits mean an age below 100
  // seconds and rule out a negative one, which a mix-up of clocks or time zones would cause.
  EXPECT_THAT(job.log(), ContainsRegex(R"("event":"completed","media_file_token":"m_1"[^}]*)"
                                       R"("since_generation_completed_ms":null,"since_media_created_ms":[0-9]{1,5},)"));
}

TEST_F(ThumbnailSweep, NeedsNoStandardError) {
  add_video(1, valid_video());
  auto program = std::filesystem::read_symlink("/proc/self/exe").replace_filename("thumbnail_sweep_job");
  // "2>&-" closes the standard error, and "$0" is the program's path, passed as the argument after
  // the script. With descriptor 2 free, the next file that the program opens may get that number.
  // The test watches the database because it can't count on a log here.
  RunningProgram job("/bin/sh", settings(), {"-c", "exec \"$0\" 2>&-", program});
  EXPECT_TRUE(eventually([&] { return !marked().empty(); }));
}

TEST_F(ThumbnailSweep, ProcessesSlowVideosAfterAllPages) {
  for (int64_t id : {1, 2, 3}) add_video(id, valid_video());
  // The second attempt at video 3 is slow as well, but has enough time to find the last second. So it doesn't use the
  // first frame instead.
  auto more = ffmpeg_after(
      "case $* in *m_3.mp4*) mkdir tried && while :; do :; done ;; esac\n"
      "case $* in *sseof*m_3.mp4*) i=0; while [ $i -lt 5000000 ]; do i=$((i+1)); done ;;"
      " *m_3.mp4*thumbnail.jpg) touch first_frame ;; esac");
  // With one video per page, video 3 is on the first page, and has to wait for the pages after it
  // and not just for its neighbours.
  more.insert(more.end(), {{"VIDEO_THUMBNAIL_PAGE_SIZE", "1"}});
  RunningProgram job("thumbnail_sweep_job", settings(more));
  auto completed = [](int id) { return fmt::format(R"("event":"completed","media_file_token":"m_{}")", id); };
  ASSERT_TRUE(job.wait_for_log(completed(3))) << job.log();
  EXPECT_EQ(job.stop(), 0);
  // Without the postponement, video 3 would be completed first, as it has the highest id.
  EXPECT_THAT(job.log(), ContainsRegex(completed(2) + ".*" + completed(1) + ".*" + completed(3)));
  // Zero failed attempts and no delay show that being slow isn't treated as a failure.
  EXPECT_THAT(job.log(),
              HasSubstr("media_file_token=m_3 failed_attempts=0 retry_delay_ms=0 error=the video is slow to process"));
  EXPECT_FALSE(exists(temp.path() / "first_frame"));
}

// Each video waits for the others, so this only succeeds if all are processed at once.
TEST_F(ThumbnailSweep, ProcessesTheConfiguredNumberOfVideosAtOnce) {
  for (int64_t id = 1; id <= 5; ++id) add_video(id, valid_video());
  auto more = ffmpeg_after(
      "case $* in *m_*) touch begun.$$; until [ $(ls begun.* | wc -l) -ge 5 ]; do sleep 0.1; done ;; esac");
  more.insert(more.end(), {{"VIDEO_THUMBNAIL_CONCURRENCY", "5"}});
  RunningProgram job("thumbnail_sweep_job", settings(more));
  EXPECT_TRUE(job.wait_for_log("Processed 5 video thumbnail(s) this cycle.")) << job.log();
}

TEST_F(ThumbnailSweep, DoesNotMarkAVideoWhosePreviewCannotBeStored) {
  StandIn store;
  auto object = "/bucket" + add_video(1, std::nullopt);
  store.answer("GET", object, {.body = valid_video()});
  store.answer("PUT", object + "-thumb.jpg", http::Response{});
  // The JPG is accepted and the GIF refused, so the job fails halfway, with one preview already
  // stored.
  store.answer("PUT", object + "-thumb.gif", {.status = 403, .body = "full"});
  RunningProgram job("thumbnail_sweep_job",
                     settings({{"S3_COMPATIBLE_ENDPOINT_URL", store.url()}, {"PUBLIC_BUCKET_NAME", "bucket"}}));
  EXPECT_THAT(alerts.wait_for("GIF preview upload failed"), HasSubstr("full")) << job.log();
  EXPECT_EQ(job.stop(), 0);
  EXPECT_THAT(marked(), ElementsAre());
}

TEST_F(ThumbnailSweep, SkipsSoundsAndRemovesOldLeftovers) {
  // The row still says "video", as it does for any row made here, so only the probe can reveal
  // that there are no pictures.
  add_video(1, make_media({"-f", "lavfi", "-i", "sine=duration=1"}, "webm"));
  auto work = temp.path() / "work", old = work / "video_thumbnail.aB3dE6gH9jK2",
       recent = work / "video_thumbnail.recent", foreign = work / "diary";
  for (const auto& folder : {old, recent, foreign}) std::filesystem::create_directories(folder / "within");
  // Set after the inner folders were created, since creating them updates the time of the outer
  // folder. Of the two old folders, only one has the name that the job uses for its downloads.
  for (const auto& folder : {old, foreign})
    std::filesystem::last_write_time(folder, std::filesystem::file_time_type::clock::now() - std::chrono::hours(25));
  RunningProgram job("thumbnail_sweep_job", settings());
  ASSERT_TRUE(job.wait_for_log("error=the file has no video stream")) << job.log();
  EXPECT_EQ(job.stop(), 0);
  // A file with only sound is put off like a failure, but must not be logged as an error.
  EXPECT_THAT(job.log(), Not(HasSubstr("Failed to")));
  EXPECT_THAT(marked(), ElementsAre());
  EXPECT_FALSE(exists(old));
  EXPECT_TRUE(exists(recent));
  EXPECT_TRUE(exists(foreign)) << "operators may choose a folder that other programs use, too";
}

TEST_F(ThumbnailSweep, ReplacesItsFolderIfTheSystemHasRemovedIt) {
  // The short poll interval lets the running job find each video soon after it is added.
  RunningProgram job("thumbnail_sweep_job", settings({{"VIDEO_THUMBNAIL_POLL_INTERVAL_MILLIS", "10"}}));
  for (int64_t id : {1, 2}) {
    add_video(id, valid_video());
    ASSERT_TRUE(job.wait_for_log(fmt::format(R"("event":"completed","media_file_token":"m_{}")", id))) << job.log();
    // Video 2 can only be completed if the download creates the folder again, as start-up is long
    // over by then.
    std::filesystem::remove_all(temp.path() / "work");
  }
}

TEST_F(ThumbnailSweep, ProcessesOnlyItsShardOnAllPages) {
  for (int64_t id = 5; id <= 10; ++id) add_video(id, valid_video());
  RunningProgram job("thumbnail_sweep_job",
                     settings({{"NUMBER_OF_SHARDS", "4"}, {"SHARD_INDEX", "1"}, {"VIDEO_THUMBNAIL_PAGE_SIZE", "2"}}));
  // The pages are (10, 9), (8, 7) and (6, 5). The middle one has nothing for this shard, and must
  // not end the cycle before 5 is reached.
  ASSERT_TRUE(job.wait_for_log("this cycle.")) << job.log();
  EXPECT_THAT(marked(), ElementsAre(5, 9));
}

TEST_F(ThumbnailSweep, RaisesAnAlertWhenItCannotListTheVideos) {
  RunningProgram job("thumbnail_sweep_job",
                     settings({{"MYSQL_URL", db.url().substr(0, db.url().rfind('/')) + "/information_schema"}}));
  EXPECT_THAT(alerts.wait_for("Video thumbnail batch cycle error"), HasSubstr("in information_schema")) << job.log();
  EXPECT_EQ(job.stop(), 0);
}

TEST_F(ThumbnailSweep, IsHealthyAgainWhenNoVideoIsLeftToFail) {
  add_video(1, "no film");
  Health health;
  // The delay starts at 10 ms, so the damaged video fails several times in quick succession.
  RunningProgram job("thumbnail_sweep_job", settings({{"HTTP_BIND_ADDRESS", health.address},
                                                      {"VIDEO_THUMBNAIL_POLL_INTERVAL_MILLIS", "10"},
                                                      {"VIDEO_THUMBNAIL_RETRY_INITIAL_DELAY_MILLIS", "10"}}));
  EXPECT_TRUE(health.eventually_returns(500)) << job.log();
  // A deleted video is no longer listed, so the job recovers without ever having processed it
  // successfully.
  must(Transactor(db).execute("UPDATE media_files SET user_deleted_at = NOW()"));
  EXPECT_TRUE(health.eventually_returns(200)) << job.log();
}

TEST_F(ThumbnailSweep, ListsExistingVideosOfTheLastHours) {
  auto waiting = [&](std::optional<int64_t> cursor) {
    std::vector<int64_t> ids;
    for (auto& file : must(mysql_queries::list_video_media_files_without_thumbnails_for_job(db, 4, cursor, 10)))
      ids.push_back(file.id);
    return ids;
  };
  add_row(1, {{"created_at", "2020-01-01 00:00:00"}});
  EXPECT_THAT(waiting(std::nullopt), ElementsAre());
  add_row(11);
  must(Transactor(db).execute("UPDATE media_files SET created_at = NOW() - INTERVAL 2 DAY WHERE id = 11"));
  EXPECT_THAT(waiting(std::nullopt), ElementsAre(11)) << "older videos must be listed while there are no newer files";
  must(Transactor(db).execute("DELETE FROM media_files WHERE id = 11"));
  add_row(2);
  add_row(3, {{"media_class", "image"}});
  // A version of 1 is enough to keep a video off the list, although the job now writes 2. Raising
  // the version doesn't regenerate older previews.
  add_row(4, {{"maybe_thumbnail_version", 1}});
  add_row(5, {{"user_deleted_at", "2020-01-01 00:00:00"}});
  add_row(6, {{"mod_deleted_at", "2020-01-01 00:00:00"}});
  add_row(7);
  EXPECT_THAT(waiting(std::nullopt), ElementsAre(7, 2));
  // The cursor is exclusive: after 7, only lower ids follow.
  EXPECT_THAT(waiting(7), ElementsAre(2));
}

TEST_F(ThumbnailSweep, DoesNotStartWithBadSettings) {
  // The two limits for the delay are missed by a single millisecond: the default initial delay is
  // 30000, and a day has 86400000.
  const std::pair<Settings, const char*> cases[] = {
      {{{"VIDEO_THUMBNAIL_CONCURRENCY", "0"}}, "VIDEO_THUMBNAIL_CONCURRENCY must be positive"},
      {{{"VIDEO_THUMBNAIL_RETRY_CACHE_CAPACITY", "0"}}, "VIDEO_THUMBNAIL_RETRY_CACHE_CAPACITY must be positive"},
      {{{"VIDEO_THUMBNAIL_RETRY_MAX_DELAY_MILLIS", "29999"}}, "must be >= the initial delay"},
      {{{"VIDEO_THUMBNAIL_RETRY_MAX_DELAY_MILLIS", "86400001"}}, "must be <= one day"},
      {{{"NUMBER_OF_SHARDS", "0"}, {"SHARD_INDEX", "0"}}, "NUMBER_OF_SHARDS must be positive"},
      {{{"VIDEO_THUMBNAIL_TEMP_DIR", "/dev/null/work"}}, "Error: /dev/null/work: Not a directory"},
      {{{"PATH", "/nowhere"}}, "Error: the ffmpeg on the PATH has no libwebp_anim encoder"},
  };
  for (const auto& [bad, message] : cases) {
    auto ended = run_program("thumbnail_sweep_job", settings(bad));
    // The program has to end by itself with an error, and name the setting on its standard error.
    EXPECT_EQ(ended.code, 1);
    EXPECT_THAT(ended.error_output, HasSubstr(message));
  }
}

}  // namespace
