// The audio models: Suno at Vezero, and Seed Audio at fal.
#include <cmath>

#include "api_clients/fal_client/fal_models.h"
#include "api_clients/vezero_web_client/audio_tasks.h"
#include "api_clients/zentile/zentile_router/input_media.h"
#include "api_clients/zentile/zentile_router/options.h"
#include "api_clients/zentile/zentile_router/orders/fal_order.h"
#include "api_clients/zentile/zentile_router/orders/vezero_order.h"
#include "api_clients/zentile/zentile_router/orders/zentile_order.h"

using namespace zentile_router;

namespace {

using Audio = GenerateAudioRequestBuilder;

RouterResult<std::string> require_prompt(const Audio& audio, std::string_view model) {
  if (!audio.prompt) return invalid_input(fmt::format("A prompt is required for {}", model));
  return *audio.prompt;
}

// ---- Suno ----

constexpr uint64_t song_credits = 16, sound_credits = 4;  // Vezero's credits

// Groups the options that Suno Sounds alone accepts, so that the other builders can refuse them
// with one call.
RouterResult<void> no_sound_options(const Audio& audio) {
  return reject_unsupported_options(audio, audio.is_loopable, audio.bpm, audio.musical_key);
}

// Does the same for the options that Seed Audio alone accepts. The four Suno builders call it, two
// of them through `check_derived_song`.
RouterResult<void> no_seed_audio_options(const Audio& audio) {
  return reject_unsupported_options(audio, audio.sample_rate_hz, audio.speed, audio.volume, audio.pitch);
}

// Fails for any other count under each strategy, rather than dropping the surplus as
// `plan_references` may. `suno_order` relies on this, because its `submit` reads the first audio
// address without checking that there is one.
RouterResult<void> require_single_audio_ref(const Audio& audio) {
  size_t count = count_of(audio.audio_references);
  if (count == 0) return invalid_input("Exactly one audio reference is required, but none was provided");
  if (count > 1)
    return unsupported("audio_references", fmt::format("Exactly one audio reference is required, got {}", count));
  return {};
}

// Creates an order for Suno. If the song is derived from another one, `source`, the order is a draft that can be
// finalized only once.
template <auto generate, class Task>
GenerationRequest suno_order(Task task, uint64_t credits, std::optional<MediaListRef> source = {},
                             std::string_view model = {}) {
  // Takes the task by value so that it can fill in the audio address, which arrives with `media`
  // and isn't known while the order is built. `if constexpr` drops the assignment for tasks
  // without such a field, where it would not compile.
  auto submit = [](Task task, const VezeroWebClient& client, [[maybe_unused]] const VezeroMedia& media) {
    if constexpr (requires { task.audio_url; }) task.audio_url = media.audio.front();
    return generate(client, task);
  };
  std::optional<std::string> refusal;
  if (source) refusal = fmt::format("{} draft has no audio source (already finalized?)", model);
  return vezero_task(task, VezeroCostAmount::of_whole_credits(credits), {.audio = std::move(source)}, submit, refusal);
}

RouterResult<GenerationRequest> build_vezero_suno_music(const Audio& audio) {
  TRY(reject_unsupported_options(audio, audio.keep_lyrics));
  TRY(no_sound_options(audio));
  TRY(no_seed_audio_options(audio));
  TRY(reject_unsupported_options(audio, audio.audio_references, audio.image_references));
  auto prompt = TRY(require_prompt(audio, "Suno Music"));
  // Comparing the optional with `true` makes an absent option count as false. The other flags
  // below are handled in the same way.
  GenerateSunoMusicRequest task{
      .prompt = prompt, .style_tags = audio.style_prompt, .instrumental = audio.is_instrumental == true};
  return suno_order<generate_suno_music>(task, song_credits);
}

// Checks the options of a song that is derived from another one, and returns the prompt.
RouterResult<std::string> check_derived_song(const Audio& audio, std::string_view model) {
  // The order of the checks decides which error is reported: a remix with neither a prompt nor a
  // reference is refused for the prompt.
  TRY(no_sound_options(audio));
  TRY(no_seed_audio_options(audio));
  TRY(reject_unsupported_options(audio, audio.image_references));
  auto prompt = TRY(require_prompt(audio, model));
  TRY(require_single_audio_ref(audio));
  return prompt;
}

RouterResult<GenerationRequest> build_vezero_suno_remix(const Audio& audio) {
  TRY(reject_unsupported_options(audio, audio.is_instrumental));
  auto prompt = TRY(check_derived_song(audio, "Suno Remix"));
  GenerateSunoRemixRequest task{
      .prompt = prompt, .style_tags = audio.style_prompt, .keep_lyrics = audio.keep_lyrics == true};
  return suno_order<generate_suno_remix>(task, song_credits, audio.audio_references, "Suno Remix");
}

RouterResult<GenerationRequest> build_vezero_suno_sample(const Audio& audio) {
  TRY(reject_unsupported_options(audio, audio.keep_lyrics));
  auto prompt = TRY(check_derived_song(audio, "Suno Sample"));
  // The builder has no option for the range, so a sample covers the seconds from 0 to 30 of its
  // source.
  GenerateSunoSampleRequest task{.prompt = prompt,
                                 .chop_sample_start_seconds = 0,
                                 .chop_sample_end_seconds = 30,
                                 .style_tags = audio.style_prompt,
                                 .instrumental = audio.is_instrumental == true};
  return suno_order<generate_suno_sample>(task, song_credits, audio.audio_references, "Suno Sample");
}

// The cast below requires that both enumerations have the same values in the same order.
static_assert(std::to_underlying(VezeroSunoSoundKey::BMinor) == std::to_underlying(CommonMusicalKey::BMinor));

RouterResult<GenerationRequest> build_vezero_suno_sounds(const Audio& audio) {
  TRY(reject_unsupported_options(audio, audio.style_prompt, audio.keep_lyrics, audio.is_instrumental));
  TRY(no_seed_audio_options(audio));
  TRY(reject_unsupported_options(audio, audio.audio_references, audio.image_references));
  auto prompt = TRY(require_prompt(audio, "Suno Sounds"));
  // A missing key becomes Auto, and an absent or false `is_loopable` becomes SingleHit, while
  // `bpm` is handed on unchanged, even if it's 0. The cast maps keys by number, so a key added to
  // one enumeration needs the same place in the other.
  GenerateSunoSoundRequest task{
      .prompt = prompt,
      .sound_type = audio.is_loopable == true ? VezeroSunoSoundType::Loopable : VezeroSunoSoundType::SingleHit,
      .bpm = audio.bpm,
      .key = static_cast<VezeroSunoSoundKey>(audio.musical_key.value_or(CommonMusicalKey::Auto))};
  return suno_order<generate_suno_sound>(task, sound_credits);
}

// ---- Seed Audio ----

RouterResult<Urls> plan_references(const Audio& audio, const std::optional<MediaListRef>& references, size_t most,
                                   std::string_view what, std::string_view field) {
  // The conversion comes first, so a reference that can't be turned into an address fails the
  // request even if it would be cut off below.
  auto urls = TRY(urls_for_fal(references));
  if (urls.size() > most && is_strict(audio))
    return unsupported(field, fmt::format("Seed Audio 1.0 supports at most {} {}, got {}", most, what, urls.size()));
  // Keeps the first `most` addresses: 4 clips with a limit of 3 become 3. Without the `min`,
  // `resize` would pad a shorter list with empty strings.
  urls.resize(std::min(urls.size(), most));
  return urls;
}

// Returns the nearest supported rate, or the lower one if two are equally near.
RouterResult<uint32_t> plan_sample_rate(const Audio& audio, int64_t asked) {
  // Ties go to the lower rate because `min` returns the first of equal elements and the list
  // ascends: 46050 is 1950 away from both 44100 and 48000 and becomes 44100. The signed 64-bit
  // type keeps the difference from wrapping around if the asked rate is the larger number.
  uint32_t rate = std::ranges::min({8000, 16000, 24000, 32000, 44100, 48000}, {},
                                   [&](int64_t rate) { return std::abs(rate - asked); });
  if (rate != asked && is_strict(audio)) return unsupported("sample_rate_hz", fmt::to_string(asked));
  return rate;
}

RouterResult<double> plan_multiplier(const Audio& audio, double asked, std::string_view field) {
  // A value in the range passes unchanged, so the comparison below detects just the clamped ones,
  // such as 2.01, which becomes 2.0.
  double factor = std::clamp(asked, 0.5, 2.0);
  if (factor != asked && is_strict(audio)) return unsupported(field, fmt::to_string(asked));
  return factor;
}

RouterResult<int> plan_pitch(const Audio& audio, double asked) {
  // Halves are rounded away from zero, so -0.5 becomes -1. Clamping has to precede the cast,
  // because converting a value such as 1e300 to `int` is undefined.
  double semitones = std::clamp(std::round(asked), -12.0, 12.0);
  // Rounding alone isn't a mismatch. A strict request accepts 12.4, which rounds to 12, but not
  // 12.5, which rounds to 13 and is clamped to 12.
  if (semitones != std::round(asked) && is_strict(audio)) return unsupported("pitch", fmt::to_string(asked));
  return static_cast<int>(semitones);
}

RouterResult<GenerationRequest> build_fal_seed_audio_1p0(const Audio& audio) {
  TRY(reject_unsupported_options(audio, audio.style_prompt, audio.keep_lyrics, audio.is_instrumental));
  TRY(no_sound_options(audio));
  FalInput input(fal_models::seed_audio_1p0);
  input.set("prompt", TRY(require_prompt(audio, "Seed Audio 1.0"))).set("output_format", "mp3");
  auto clips = TRY(plan_references(audio, audio.audio_references, 3, "audio references", "audio_references"));
  auto images = TRY(plan_references(audio, audio.image_references, 1, "image reference", "image_references"));
  // This conflict fails under each strategy. Surplus references may have been trimmed above, but
  // neither list is dropped in favour of the other.
  if (!clips.empty() && !images.empty())
    return unsupported("image_references", "Seed Audio 1.0 cannot combine an image reference with audio references");
  if (!clips.empty()) input.set("audio_urls", clips);
  if (!images.empty()) input.set("image_url", images.front());
  if (audio.sample_rate_hz) input.set("sample_rate", TRY(plan_sample_rate(audio, *audio.sample_rate_hz)));
  if (audio.speed) input.set("speed", TRY(plan_multiplier(audio, *audio.speed, "speed")));
  if (audio.volume) input.set("volume", TRY(plan_multiplier(audio, *audio.volume, "volume")));
  if (audio.pitch) input.set("pitch", TRY(plan_pitch(audio, *audio.pitch)));
  return fal_request(std::move(input));
}

// ---- the models ----

struct AudioModel {
  CommonAudioModel model;
  RouterProvider provider;
  RouterResult<GenerationRequest> (*build)(const Audio&);
  uint64_t cents;  // what we charge
};

constexpr AudioModel models[] = {
    {CommonAudioModel::SunoMusic, RouterProvider::VezeroWeb, build_vezero_suno_music, 8},
    {CommonAudioModel::SunoRemix, RouterProvider::VezeroWeb, build_vezero_suno_remix, 8},
    {CommonAudioModel::SunoSounds, RouterProvider::VezeroWeb, build_vezero_suno_sounds, 3},
    {CommonAudioModel::SunoSample, RouterProvider::VezeroWeb, build_vezero_suno_sample, 8},
    {CommonAudioModel::SeedAudio1p0, RouterProvider::Fal, build_fal_seed_audio_1p0, 21},
};
// `build2` and `as_served` dereference the result of `find_model` without a check, so a new model
// without a row has to fail here.
static_assert(std::size(models) == all_variants<CommonAudioModel>().size());

// Copies the options into the record without checking them against the model, so the refusals of
// the builders above don't apply. The price comes from the table's row alone, whatever the options
// are. An empty list stays an empty list in the record.
RouterResult<GenerationRequest> build_in_house(const AudioModel& model, const Audio& audio) {
  OmniGenAudioCostAndGenerateRequest record;
  record.idempotency_token = get_or_generate_idempotency_token(audio);
  record.model = audio.model;
  record.prompt = audio.prompt;
  record.style_prompt = audio.style_prompt;
  record.audio_media_tokens = TRY(tokens_for_zentile(audio.audio_references));
  record.image_media_tokens = TRY(tokens_for_zentile(audio.image_references));
  record.keep_lyrics = audio.keep_lyrics;
  record.is_instrumental = audio.is_instrumental;
  record.is_loopable = audio.is_loopable;
  record.bpm = audio.bpm;
  record.musical_key = audio.musical_key;
  record.sample_rate_hz = audio.sample_rate_hz;
  record.speed = audio.speed;
  record.volume = audio.volume;
  record.pitch = audio.pitch;
  return zentile_request(CommonModelClass::Audio, json::write(record), GenerationCostEstimate::of_cents(model.cents));
}

}  // namespace

// A request for Zentile takes the in-house path before the providers are compared, as no row of
// the table names Zentile. Otherwise the request must name the provider in the model's row.
RouterResult<GenerationRequest> build2(const GenerateAudioRequestBuilder& builder) {
  const AudioModel& model = *find_model<AudioModel>(models, builder.model);
  if (builder.provider == RouterProvider::Zentile) return build_in_house(model, builder);
  if (builder.provider != model.provider)
    return unsupported_pair("Audio", variant_name(builder.model), builder.provider);
  // Without this, an empty list would count as a given option, and a strict request for Suno Music
  // could be refused because of a list with nothing in it.
  auto audio = builder;
  drop_empty_lists(audio.audio_references, audio.image_references);
  return model.build(audio);
}

// Redirects an in-house request to the model's real provider, so that `build2` then builds the
// provider's order. Tokens are replaced by addresses for fal alone; requests to Vezero keep them
// as they are.
GenerateAudioRequestBuilder as_served(GenerateAudioRequestBuilder builder, const MediaUrls& urls) {
  builder.provider = find_model<AudioModel>(models, builder.model)->provider;
  if (builder.provider == RouterProvider::Fal)
    resolve_media_tokens_to_urls(urls, builder.audio_references, builder.image_references);
  return builder;
}
