#pragma once
// The paths of the older voice models' files. Never change these rules, because existing files could no longer be
// found.
#include <string>
#include <string_view>

namespace bucket_paths {

struct BucketPathUnifier {
  // In the private bucket.
  static std::string tts_synthesizer_path(std::string_view hash);
  static std::string vocoder_path(std::string_view hash);
  static std::string tts_pretrained_vocoders_path(std::string_view file_name);
  // In the public bucket.
  static std::string tts_inference_wav_audio_output_path(std::string_view hash);
  static std::string tts_inference_spectrogram_output_path(std::string_view hash);
};

}  // namespace bucket_paths
