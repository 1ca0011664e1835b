#pragma once
#include <filesystem>

#include "lib/result/result.h"

// The model files that are cached on disk. They remain there after the worker has ended. Each file is complete, because
// it is renamed into the cache only after the download.
struct SemiPersistentCacheDir {
  std::filesystem::path root;

  Result<void> create_directories() const;

  std::filesystem::path tts_synthesizer_model_path(std::string_view model_token) const;
  std::filesystem::path tts_pretrained_vocoder_model_path(std::string_view file_name) const;
  std::filesystem::path custom_vocoder_model_path(std::string_view vocoder_token) const;
};

// Deletes some randomly chosen synthesizers, to free space on a full disk. Vocoders are kept.
Result<void> delete_tts_synthesizers_from_cache(const SemiPersistentCacheDir& cache);
