/*
 * Builds the bucket paths for synthesizers, vocoders and inference results. Those made from a hash
 * put its first characters in front as nested folders, which spreads the files over many folders.
 */
#include "schema/buckets/bucket_paths/bucket_path_unifier.h"

#include "schema/buckets/bucket_paths/hashed_levels.h"

namespace bucket_paths {

// The result ends with a slash, so the callers add the file name directly: "q7dk2m" gives "q/7/d/"
// and, for a vocoder, "/user_uploaded_vocoders/q/7/d/q7dk2m.pt".
static std::string hashed_directory_path_short_string(std::string_view hash) { return hashed_levels(hash, 3); }

std::string BucketPathUnifier::tts_synthesizer_path(std::string_view hash) {
  return fmt::format("/user_uploaded_tts_synthesizers/{}{}.pt", hashed_directory_path_short_string(hash), hash);
}

std::string BucketPathUnifier::vocoder_path(std::string_view hash) {
  return fmt::format("/user_uploaded_vocoders/{}{}.pt", hashed_directory_path_short_string(hash), hash);
}

// Takes a complete file name with its extension instead of a hash, so there are no nested folders.
std::string BucketPathUnifier::tts_pretrained_vocoders_path(std::string_view file_name) {
  return fmt::format("/tts_pretrained_vocoders/{}", file_name);
}

// The folders come from the hash alone, not from the prefix of the file name, so the audio and the
// spectrogram of one hash share a folder.
std::string BucketPathUnifier::tts_inference_wav_audio_output_path(std::string_view hash) {
  return fmt::format("/tts_inference_output/{}sonbrix_{}.wav", hashed_directory_path_short_string(hash), hash);
}

std::string BucketPathUnifier::tts_inference_spectrogram_output_path(std::string_view hash) {
  return fmt::format("/tts_inference_output/{}{}.json", hashed_directory_path_short_string(hash), hash);
}

}  // namespace bucket_paths
