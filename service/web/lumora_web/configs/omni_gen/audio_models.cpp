/*
 * Builds the list of audio models once, during static initialization, and publishes it as a
 * constant. One family and one single model go into a catalogue, which then names all of them
 * under the provider.
 */
#include "service/web/lumora_web/configs/omni_gen/catalogue.h"

using enum CommonAudioModel;

static OmniGenModelsResponse<OmniGenAudioModelDetails> build_omni_gen_audio_models() {
  Catalogue<OmniGenAudioModelDetails> audio;
  // Only the creator and the text prompt are common to the family. A field that neither the family
  // nor the entry sets stays empty instead of becoming false: Suno Sounds gets the text prompt
  // from the family but has no value for the style prompt.
  audio.add_family({.model_creator = ModelCreator::Suno, .text_prompt_supported = true},
                   {{.model = SunoMusic,
                     .full_name = "Suno Music",
                     .style_prompt_supported = true,
                     .instrumental_toggle_supported = true},
                    {.model = SunoRemix,
                     .full_name = "Suno Remix",
                     .style_prompt_supported = true,
                     .audio_references_supported = true,
                     .audio_references_max = 1,
                     .keep_lyrics_supported = true},
                    {.model = SunoSounds,
                     .full_name = "Suno Sounds",
                     .loopable_toggle_supported = true,
                     .bpm_supported = true,
                     .musical_key_supported = true},
                    {.model = SunoSample,
                     .full_name = "Suno Sample",
                     .style_prompt_supported = true,
                     .audio_references_supported = true,
                     .audio_references_max = 1,
                     .instrumental_toggle_supported = true}});
  // A model added alone inherits nothing, so it has to name its creator and text prompt support
  // itself. The default rate of 24000 is one of the six options.
  audio.add({.model = SeedAudio1p0,
             .model_creator = ModelCreator::Bytedance,
             .full_name = "Seed Audio 1.0",
             .text_prompt_supported = true,
             .audio_references_supported = true,
             .audio_references_max = 3,
             .image_references_supported = true,
             .image_references_max = 1,
             .sample_rate_hz_options = std::vector<uint32_t>{8000, 16000, 24000, 32000, 44100, 48000},
             .sample_rate_hz_default = 24000,
             .speed_supported = true,
             .volume_supported = true,
             .pitch_supported = true});
  // Moves the list out of the catalogue, so this has to be the last use of `audio`.
  return audio.serving_all();
}

// A const at namespace scope is normally local to its file. The extern declaration that comes in
// through catalogue.h is what lets other files link to this one.
const OmniGenModelsResponse<OmniGenAudioModelDetails> OMNI_GEN_AUDIO_MODELS_AND_PROVIDERS =
    build_omni_gen_audio_models();
