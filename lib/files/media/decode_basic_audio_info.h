#pragma once
#include <filesystem>
#include <optional>
#include <string>

#include "lib/result/result.h"

struct BasicAudioInfo {
  std::optional<uint64_t> duration_millis;
  std::optional<std::string> codec_name;  // "mp3", "aac", "pcm_s16le"
  // The duration was counted packet by packet, which takes longer.
  bool duration_not_in_header = false;
};
// Describes the first audio track. If there is none, all members are absent.
Result<BasicAudioInfo> decode_basic_audio_info(const std::filesystem::path& file);
Result<BasicAudioInfo> decode_basic_audio_bytes_info(std::string_view bytes);
