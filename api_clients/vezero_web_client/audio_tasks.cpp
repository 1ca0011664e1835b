#include "api_clients/vezero_web_client/audio_tasks.h"

#include "lib/json/json.h"
#include "lib/json/omit_empty.h"

using reflect::OmitEmpty;

namespace {

// Each of the four tasks uses some of these keys, always in this order.
struct SunoApiParams {
  std::string model, prompt;
  OmitEmpty<std::string> audio_url, music_id;
  OmitEmpty<uint32_t> chop_start, chop_end;
  OmitEmpty<bool> custom, instrumental, keep_lyrics, auto_lyrics;
  std::string mv = "chirp-v5-5";
  OmitEmpty<std::string> tags;
  OmitEmpty<VezeroSunoSoundType> type;
  OmitEmpty<uint16_t> bpm;
  OmitEmpty<VezeroSunoSoundKey> key;
  OmitEmpty<bool> generate_video;
  bool is_storage = true;
  static constexpr reflect::Spelling spellings[] = {{"audio_url", "audioUrl"},           {"music_id", "musicId"},
                                                    {"chop_start", "chopSampleStartS"},  {"chop_end", "chopSampleEndS"},
                                                    {"keep_lyrics", "keepLyrics"},       {"auto_lyrics", "autoLyrics"},
                                                    {"generate_video", "generateVideo"}, {"is_storage", "isStorage"}};
};

VezeroTaskResult order(const VezeroWebClient& client, const SunoApiParams& params) {
  return workflow_run_task_custom(client, params.model + "-generation", json::write(params));
}

}  // namespace

VezeroTaskResult generate_suno_music(const VezeroWebClient& client, const GenerateSunoMusicRequest& request) {
  return order(client, {.model = "suno-music",
                        .prompt = request.prompt,
                        .custom = false,
                        .instrumental = request.instrumental,
                        .tags = omit_empty(request.style_tags),
                        .generate_video = false});
}

VezeroTaskResult generate_suno_remix(const VezeroWebClient& client, const GenerateSunoRemixRequest& request) {
  return order(client, {.model = "suno-remix",
                        .prompt = request.prompt,
                        .audio_url = omit_empty(request.audio_url),
                        .music_id = omit_empty(request.music_id),
                        .custom = false,
                        .keep_lyrics = request.keep_lyrics,
                        .tags = omit_empty(request.style_tags)});
}

VezeroTaskResult generate_suno_sound(const VezeroWebClient& client, const GenerateSunoSoundRequest& request) {
  return order(client, {.model = "suno-sounds",
                        .prompt = request.prompt,
                        .type = request.sound_type,
                        .bpm = omit_empty(request.bpm),
                        .key = request.key});
}

VezeroTaskResult generate_suno_sample(const VezeroWebClient& client, const GenerateSunoSampleRequest& request) {
  return order(client, {.model = "suno-sample",
                        .prompt = request.prompt,
                        .audio_url = request.audio_url,
                        .chop_start = request.chop_sample_start_seconds,
                        .chop_end = request.chop_sample_end_seconds,
                        .custom = false,
                        .instrumental = request.instrumental,
                        .auto_lyrics = true,
                        .tags = omit_empty(request.style_tags)});
}
