/*
 * Makes sure that the model files a job needs are in the disk cache, and returns their paths. For
 * each file, download_model_files pairs a path in the cache with a path in the private bucket.
 * maybe_download_file_from_bucket returns at once if the cached file exists. Otherwise it
 * downloads into a temporary folder and moves the file to its final name as the last step, so the
 * mere existence of a file is enough to use it.
 */
#include "service/job/deprecated/speech_synth_job/job_steps/download_model_files.h"

#include "lib/files/filesys/filesys.h"
#include "lib/files/scoped_temp_dir.h"
#include "lib/log/log.h"
#include "schema/buckets/bucket_paths/bucket_path_unifier.h"

namespace fs = std::filesystem;
using bucket_paths::BucketPathUnifier;

struct ModelDownload {
  std::string_view name, progress_text;
  fs::path file;
  std::string object_path;
};

// A rename can't cross mounts, which is why JobArgs chooses the download folder by a probe. The
// system's message stands last, so that on_disk can recognize a full disk.
static Result<void> move_file(const fs::path& from, const fs::path& to) {
  std::error_code error;
  fs::rename(from, to, error);
  if (error) return fail(fmt::format("{}: {}", to.string(), error.message()));
  return {};
}

static JobResult<fs::path> maybe_download_file_from_bucket(const JobArgs& args, uint64_t job_id,
                                                           const JobProgressReporter& progress,
                                                           const ModelDownload& download) {
  // If the check itself fails, the file counts as missing and the download is tried.
  std::error_code ignored;
  if (fs::exists(download.file, ignored)) return download.file;
  auto shown_file = quoted_text(download.file.string());
  log_warn("{} does not exist at path: {}", download.name, shown_file);
  // Progress is reported only for files that really have to be downloaded.
  progress.log_status(download.progress_text);

  // The system may have removed both folders: Debian does that with folders in /tmp that weren't used for ten days.
  for (const auto& directory : {args.download_temp_directory, download.file.parent_path()})
    TRY(on_disk(filesys::create_directories(directory)));
  ScopedTempDirCreator downloads(args.download_temp_directory);
  auto folder = TRY(on_disk(downloads.new_tempdir(fmt::format("temp_download_{}", job_id))));
  auto part = folder.path() / "download.part";
  log_info("Downloading {} from bucket path: {}", download.name, quoted_text(download.object_path));
  TRY(args.private_bucket_client.download_file_to_disk(download.object_path, part));
  log_info("Downloaded {} from bucket!", download.name);

  log_info("Renaming {} temp file from {} to {}!", download.name, quoted_text(part.string()), shown_file);
  // If another worker has stored the same file in the meantime, the rename replaces it in one
  // step, and readers see either the old or the new file.
  TRY(on_disk(move_file(part, download.file)));
  log_info("Finished downloading {} file to {}", download.name, shown_file);
  return download.file;
}

JobResult<ModelFiles> download_model_files(const JobArgs& args, uint64_t job_id,
                                           const mysql_queries::TtsModelForInferenceRecord& model,
                                           const JobProgressReporter& progress) {
  const auto& cache = args.semi_persistent_cache;
  auto fetch = [&](const ModelDownload& download) {
    return maybe_download_file_from_bucket(args, job_id, progress, download);
  };
  // A pretrained vocoder has the same file name in the cache and in the bucket.
  auto fetch_pretrained = [&](std::string_view name, std::string_view progress_text, std::string_view file_name) {
    return fetch({name, progress_text, cache.tts_pretrained_vocoder_model_path(file_name),
                  BucketPathUnifier::tts_pretrained_vocoders_path(file_name)});
  };

  // The three pretrained vocoders are fetched whichever one the job uses. After a failure, the
  // files that were already moved stay in the cache, so a later attempt skips them.
  ModelFiles files;
  files.waveglow_vocoder = TRY(
      fetch_pretrained("waveglow vocoder model", "downloading vocoder (1 of 3)", args.waveglow_vocoder_model_filename));
  files.hifigan_vocoder = TRY(
      fetch_pretrained("hifigan vocoder model", "downloading vocoder (2 of 3)", args.hifigan_vocoder_model_filename));
  files.hifigan_superres_vocoder = TRY(fetch_pretrained(
      "hifigan superres vocoder model", "downloading vocoder (3 of 3)", args.hifigan_superres_vocoder_model_filename));
  // A record with a vocoder token must also have the bucket hash: the token names the cached file,
  // the hash the object.
  if (const auto& vocoder = model.maybe_custom_vocoder_token)
    files.custom_vocoder =
        TRY(fetch({"custom vocoder", "downloading user vocoder", cache.custom_vocoder_model_path(*vocoder),
                   BucketPathUnifier::vocoder_path(*model.maybe_custom_vocoder_private_bucket_hash)}));
  files.synthesizer =
      TRY(fetch({"synthesizer", "downloading synthesizer", cache.tts_synthesizer_model_path(model.model_token),
                 BucketPathUnifier::tts_synthesizer_path(model.private_bucket_hash)}));
  return files;
}
