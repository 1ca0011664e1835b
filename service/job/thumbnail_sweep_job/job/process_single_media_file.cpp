/*
 * Downloads one video into a temporary folder, makes a JPG, a GIF and a WebP from it, uploads each
 * right after it was generated, and finally updates the database row. Every such step goes through
 * Stages::run, which measures it and turns a failure into a log entry and an alert. The exception
 * is a first attempt that turns out to take long: it ends quietly, and the caller is told to
 * postpone the video. The download and the local previews share one folder, whose lifetime is tied
 * to DownloadedFile.
 */
#include "service/job/thumbnail_sweep_job/job/process_single_media_file.h"

#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_previews.h"
#include "lib/ffmpeg_utils/ffprobe/ffprobe.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/scoped_temp_dir.h"
#include "lib/log/log.h"
#include "lib/log/quota_scope.h"
#include "lib/time/format_utc.h"
#include "service/job/worker/alert_on_error.h"

namespace fs = std::filesystem;

namespace {

constexpr uint8_t thumbnail_version = 2;  // version 1 had no WebP

struct Preview {
  std::string_view ending, label;
  // All generators share this signature, so a further format only needs another row in the table
  // below.
  Result<void> (*generate)(const fs::path& video, const fs::path& preview, ffmpeg_utils::Work& work);
  std::string_view content_type = {};  // browsers show the others without one
};
constexpr Preview previews[] = {
    {"jpg", "JPG thumbnail", ffmpeg_utils::ffmpeg_video_first_frame_to_jpg_thumbnail},
    {"gif", "GIF preview", ffmpeg_utils::ffmpeg_video_gif_preview},
    {"webp", "WebP preview", ffmpeg_utils::ffmpeg_video_webp_preview, "image/webp"},
};

// The texts under which a step appears in the timing log, the error log and the alert.
struct Stage {
  std::string name;
  std::string task;  // "Failed to TASK for m_123"
  std::string alert_title;
};

// Owns the folder that contains the video. It has to outlive the last preview, since the
// generators read the video and write their results there.
struct DownloadedFile {
  fs::path video_path;
  ScopedTempDir scoped_temp_dir;
};

// What the steps for one video have in common. The members are initialized in the order of their
// declaration, so `timing` must stay before `file`, and `file` before `video_object_path`.
struct Stages {
  const JobDependencies& job;
  const ThumbnailTiming& timing;
  ffmpeg_utils::Work work;
  const mysql_queries::VideoMediaFileWithoutThumbnail& file = timing.media_file;
  const std::string video_object_path = file.location.bucket_path().full_object_path();

  // True only on a first attempt, since a further one sets may_take_long. In that case, a failed
  // step means "postpone" and not "broken".
  bool takes_long() const { return work.takes_long && !work.may_take_long; }

  template <class Step>
  auto run(const Stage& stage, Step step) const -> decltype(step()) {
    auto started_at = runtime::Clock::now();
    auto outcome = step();
    // Logged before the outcome is examined, so that failed and postponed steps appear in the
    // timing log, too.
    timing.log_stage(stage.name, started_at, outcome.has_value());
    if (outcome) return outcome;
    // Returns before the error log and the alert, because a postponed video is no reason to call
    // anybody.
    if (takes_long()) return fail(outcome.error());
    log_error("Failed to {} for {}: {}", stage.task, file.token, outcome.error().debug());
    return alert_pager_and_return_err(job.worker.pager, {.title = stage.alert_title, .error = outcome.error()});
  }

  Result<DownloadedFile> download_video() const {
    return run({"download", "download video", "Video download failed"}, [&]() -> Result<DownloadedFile> {
      log_info("Downloading video for media file {} from bucket path: {}", file.token, video_object_path);
      // The system may have removed the folder: Debian does that with folders in /tmp that weren't used for ten days.
      TRY(filesys::create_directories(job.config.temp_dir));
      auto folder = TRY(ScopedTempDirCreator(job.config.temp_dir).new_tempdir(download_folder));
      auto video = folder.path() / (file.token.text + file.location.maybe_public_bucket_extension.value_or(".mp4"));
      TRY(job.public_bucket.download_file_to_disk(video_object_path, video));
      // The folder is handed over together with the path. If it stayed a local variable, it would
      // end with this lambda, before the video is used.
      return DownloadedFile{std::move(video), std::move(folder)};
    });
  }

  Result<void> make(const Preview& preview, const DownloadedFile& downloaded) {
    // For the JPG and "generation", "generate", this gives the name "jpg_generation", the task
    // "generate JPG thumbnail" and the title "JPG thumbnail generation failed".
    auto stage = [&](std::string_view noun, std::string_view verb) {
      return Stage{fmt::format("{}_{}", preview.ending, noun), fmt::format("{} {}", verb, preview.label),
                   fmt::format("{} {} failed", preview.label, noun)};
    };
    auto local = downloaded.scoped_temp_dir.path() / fmt::format("thumbnail.{}", preview.ending);
    // The generator gets `work` by reference and can report through it that the video takes long,
    // which is why this method isn't const.
    TRY(run(stage("generation", "generate"), [&] { return preview.generate(downloaded.video_path, local, work); }));
    log_info("Generated {} for {}", preview.label, file.token);

    // The ending is appended, not replaced: a video at "a.mp4" gets "a.mp4-thumb.jpg".
    auto object = fmt::format("{}-thumb.{}", video_object_path, preview.ending);
    TRY(run(stage("upload", "upload"), [&] {
      if (preview.content_type.empty()) return job.public_bucket.upload_filename(object, local);
      return job.public_bucket.upload_filename_with_content_type(object, local, preview.content_type);
    }));
    log_info("Uploaded {} to {}", preview.label, object);
    return {};
  }

  Result<void> mark_done() const {
    log_info("Marking thumbnail job for {} done", debug(file.token));
    return run({"database_update", "update thumbnail version", "Thumbnail DB update failed"}, [&]() -> Result<void> {
      TRY(mysql_queries::update_video_media_file_with_thumbnail(job.worker.mysql, file.token, thumbnail_version));
      return {};
    });
  }
};

}  // namespace

// Returns false if the file contains only sound. Browsers record voices as WebM, which is treated as a video.
static bool has_pictures(const fs::path& file) {
  auto probed = ffmpeg_utils::ffprobe({file, ffmpeg_utils::video_containers});
  auto is_video = [](const auto& stream) { return stream.codec_type == "video"; };
  // If the probe fails or finds no streams, the answer is true. Generating the JPG then fails and
  // raises an alert, whereas a damaged file would otherwise pass for a sound.
  return !probed || probed->streams.empty() || std::ranges::any_of(probed->streams, is_video);
}

Result<Previews> process_single_media_file(const JobDependencies& job, const ThumbnailTiming& timing, Attempt attempt) {
  logging::QuotaScope quota;
  const auto& file = timing.media_file;
  auto described = fmt::format("{} (id: {}, created at: {})", debug(file.token), file.id, format_utc(file.created_at));
  log_info("Processing media file {}", described);

  Stages stages{job, timing, {.may_take_long = attempt == Attempt::Further}};
  auto downloaded = TRY(stages.download_video());
  log_info("Downloaded video to {}. Generating thumbnails for {}.", quoted_text(downloaded.video_path.string()),
           debug(file.token));
  if (!has_pictures(downloaded.video_path)) return Previews::None;
  for (const Preview& preview : previews) {
    auto made = stages.make(preview, downloaded);
    // Has to come before TRY, which would return the error, and the caller would count it as a
    // failed attempt.
    if (!made && stages.takes_long()) return Previews::TakeLong;
    TRY(made);
  }
  TRY(stages.mark_done());
  log_info("Updated thumbnail version for media file {}", described);
  return Previews::Made;
}
