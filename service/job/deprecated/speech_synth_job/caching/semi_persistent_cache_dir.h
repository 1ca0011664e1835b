#pragma once
#include <filesystem>

#include "lib/result/result.h"

// The model files on our disk. They outlive the worker, and each is whole: it gets here by a rename.
struct SemiPersistentCacheDir {
  std::filesystem::path root;

  Result<void> create_directories() const;

  std::filesystem::path tts_synthesizer_model_path(std::string_view model_token) const;
  std::filesystem::path tts_pretrained_vocoder_model_path(std::string_view file_name) const;
  std::filesystem::path custom_vocoder_model_path(std::string_view vocoder_token) const;
};

// For when the disk is full: some of them, whichever. Vocoders stay.
Result<void> delete_tts_synthesizers_from_cache(const SemiPersistentCacheDir& cache);
