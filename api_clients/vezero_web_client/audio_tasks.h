#pragma once
// Tasks for Vezero that generate music and sounds with Suno.
#include "api_clients/vezero_web_client/requests.h"

struct GenerateSunoMusicRequest {
  std::string prompt;
  std::optional<std::string> style_tags;
  bool instrumental = false;
};
VezeroTaskResult generate_suno_music(const VezeroWebClient& client, const GenerateSunoMusicRequest& request);

struct GenerateSunoRemixRequest {
  std::string prompt;
  std::optional<std::string> audio_url, music_id;  // the source; set one of the two
  std::optional<std::string> style_tags;
  bool keep_lyrics = false;
};
VezeroTaskResult generate_suno_remix(const VezeroWebClient& client, const GenerateSunoRemixRequest& request);

enum class VezeroSunoSoundType : uint8_t { SingleHit, Loopable };
constexpr auto words_of(VezeroSunoSoundType) { return words("one-shot", "loop"); }

enum class VezeroSunoSoundKey : uint8_t {
  Auto,
  CMajor,
  CMinor,
  DMajor,
  DMinor,
  FMajor,
  FMinor,
  GMajor,
  GMinor,
  AMajor,
  AMinor,
  BMajor,
  BMinor
};
constexpr auto words_of(VezeroSunoSoundKey) {
  return words("C", "C", "Cm", "D", "Dm", "F", "Fm", "G", "Gm", "A", "Am", "B", "Bm");
}

struct GenerateSunoSoundRequest {
  std::string prompt;
  VezeroSunoSoundType sound_type = VezeroSunoSoundType::SingleHit;
  std::optional<uint16_t> bpm;
  VezeroSunoSoundKey key = VezeroSunoSoundKey::Auto;
};
VezeroTaskResult generate_suno_sound(const VezeroWebClient& client, const GenerateSunoSoundRequest& request);

struct GenerateSunoSampleRequest {
  std::string prompt, audio_url;
  uint32_t chop_sample_start_seconds = 0, chop_sample_end_seconds = 0;
  std::optional<std::string> style_tags;
  bool instrumental = false;
};
VezeroTaskResult generate_suno_sample(const VezeroWebClient& client, const GenerateSunoSampleRequest& request);
