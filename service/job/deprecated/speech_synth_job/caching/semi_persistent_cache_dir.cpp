/*
 * Lays out the model cache as one subfolder of the root for each kind of model, and frees space by
 * deleting synthesizers. The path methods only build names and don't touch the disk, so
 * create_directories has to run before files are written or deleted there.
 */
#include "service/job/deprecated/speech_synth_job/caching/semi_persistent_cache_dir.h"

#include <unistd.h>

#include "lib/files/filesys/filesys.h"
#include "lib/log/log.h"
#include "lib/random/sample.h"
#include "lib/reflect/words.h"

namespace fs = std::filesystem;

static constexpr std::string_view synthesizers = "tts/synthesizer_models",
                                  pretrained_vocoders = "tts/vocoder_models_pretrained",
                                  custom_vocoders = "tts/user_uploaded_vocoder_models",
                                  gpt_sovits_models = "tts/gpt_sovits_models";

// The reason stands last because ProcessSingleJobError::from_io_error recognizes a full disk by
// the end of the message.
static auto failure_at(const fs::path& path, std::string_view reason) {
  return fail(fmt::format("{}: {}", path.string(), reason));
}

Result<void> SemiPersistentCacheDir::create_directories() const {
  log_info("Creating pod semi-persistent cache dirs...");
  for (auto directory : {synthesizers, pretrained_vocoders, custom_vocoders, gpt_sovits_models})
    TRY(filesys::create_directories(root / directory));
  return {};
}

fs::path SemiPersistentCacheDir::tts_synthesizer_model_path(std::string_view model_token) const {
  return root / synthesizers / model_token;
}

fs::path SemiPersistentCacheDir::tts_pretrained_vocoder_model_path(std::string_view file_name) const {
  return root / pretrained_vocoders / file_name;
}

fs::path SemiPersistentCacheDir::custom_vocoder_model_path(std::string_view vocoder_token) const {
  return root / custom_vocoders / vocoder_token;
}

Result<void> delete_tts_synthesizers_from_cache(const SemiPersistentCacheDir& cache) {
  constexpr size_t most_deletions = 35;
  log_warn("Deleting cached TTS synthesizers to free up disk space.");
  std::vector<fs::path> files;
  std::error_code error;
  // The paths are collected first, so that the folder doesn't change while it is being read. With
  // the error code, a missing folder ends the loop and is returned below instead of throwing.
  for (fs::directory_iterator entry(cache.root / synthesizers, error), end; !error && entry != end;
       entry.increment(error))
    files.push_back(entry->path());
  if (error) return failure_at(cache.root / synthesizers, error.message());

  for (const auto& file : multiple_random_from_vec(std::move(files), most_deletions)) {
    log_warn("Deleting cached model file: {}", quoted_text(file.string()));
    // The first failure ends the function, but files that were unlinked before it stay deleted.
    if (unlink(file.c_str()) != 0) return failure_at(file, strerror(errno));
  }
  return {};
}
