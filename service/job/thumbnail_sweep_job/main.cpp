// Generates the previews of new videos: a still image, an animated GIF and an animated WebP. They are stored next to
// the video in the bucket.
#include "api_clients/cloud_storage/bucket_from_env.h"
#include "lib/decoders/decoders.h"
#include "lib/ffmpeg_utils/ffmpeg/webp_ffmpeg_binary.h"
#include "lib/files/filesys/filesys.h"
#include "lib/log/log.h"
#include "service/job/thumbnail_sweep_job/job/main_loop.h"
#include "service/job/thumbnail_sweep_job/job/process_single_media_file.h"

// Deletes old downloads, which are left behind if a worker is killed.
static void remove_leftovers(const std::filesystem::path& folder) {
  std::error_code ignored;
  auto a_day_ago = std::filesystem::file_time_type::clock::now() - std::chrono::hours(24);
  for (const auto& entry : std::filesystem::directory_iterator(folder, ignored))
    if (entry.path().stem() == download_folder && entry.last_write_time(ignored) < a_day_ago)
      std::filesystem::remove_all(entry, ignored);
}

static Result<void> run() {
  auto worker = TRY(Worker::start_up({
      .folder = "service/job/thumbnail_sweep_job",
      .raises_alerts = true,
      .health_server = HealthServerProfile{.default_address = "0.0.0.0:13339",
                                           .alert_when_unhealthy = NotificationUrgency::Medium,
                                           .is_required = true},
  }));
  log_info("Webp previews will use ffmpeg at: {}", TRY(ffmpeg_utils::resolve_webp_ffmpeg()));
  auto bucket = TRY(bucket_from_env("PUBLIC_BUCKET_NAME"));
  auto config = TRY(WorkerConfig::from_env());
  TRY(filesys::create_directories(config.temp_dir));
  remove_leftovers(config.temp_dir);
  decoders::disable_concurrency_limit();

  worker.begin();
  main_loop({worker, bucket, config});
  return {};
}

int main() { return exit_status_of(run()); }
