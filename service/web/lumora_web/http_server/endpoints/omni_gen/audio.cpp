#include <fmt/ranges.h>

#include "schema/zentile_api_defs/omni_gen/requests.h"
#include "service/web/lumora_web/http_server/endpoints/omni_gen/generation_pipeline.h"

using enum CommonAudioModel;
using Request = OmniGenAudioCostAndGenerateRequest;

static Result<void, CommonWebError> validate_seed_audio_output_controls(const Request& request) {
  constexpr uint32_t sample_rates[] = {8000, 16000, 24000, 32000, 44100, 48000};
  auto is_outside = [](std::optional<double> value, double least, double most) {
    return value && !(*value >= least && *value <= most);
  };
  if (request.sample_rate_hz && !std::ranges::count(sample_rates, *request.sample_rate_hz))
    return refuse_request(fmt::format("sample_rate_hz must be one of [{}]", fmt::join(sample_rates, ", ")));
  if (is_outside(request.speed, 0.5, 2)) return refuse_request("speed must be between 0.5 and 2.0");
  if (is_outside(request.volume, 0.5, 2)) return refuse_request("volume must be between 0.5 and 2.0");
  if (is_outside(request.pitch, -12, 12)) return refuse_request("pitch must be between -12 and 12 semitones");
  return {};
}

static Result<void, CommonWebError> validate_audio_request(const Request& request) {
  if (!request.model) return {};
  size_t sounds = count_of(request.audio_media_tokens), images = count_of(request.image_media_tokens);
  if (request.model == SeedAudio1p0) {
    if (sounds > 3) return refuse_request("model seed_audio_1p0 accepts at most 3 audio references");
    if (images > 1) return refuse_request("model seed_audio_1p0 accepts at most 1 image reference");
    if (sounds && images) return refuse_request("model seed_audio_1p0 cannot combine audio and image references");
    return validate_seed_audio_output_controls(request);
  }
  auto refuse = [&](std::string_view rule) {
    return refuse_request(fmt::format("model {} {}", variant_name(*request.model), rule));
  };
  bool reworks_audio = request.model == SunoRemix || request.model == SunoSample;
  if (reworks_audio && sounds != 1) return refuse("requires exactly one audio reference");
  if (!reworks_audio && sounds) return refuse("does not accept audio references");
  if (images) return refuse("does not accept image references");
  return {};
}

static PromptRecords prompt_records(const Request& request) {
  PromptRecords records{{.maybe_model_type = model_type_of(request.model), .maybe_positive_prompt = request.prompt}};
  records.add(request.audio_media_tokens, PromptContextSemanticType::AudioReference);
  records.add(request.image_media_tokens, PromptContextSemanticType::ImageReference);
  return records;
}

static Result<GenerateAudioRequestBuilder, CommonWebError> hydrate_to_router_request(const Request& request) {
  auto model = TRY(required_model(request.model));
  return GenerateAudioRequestBuilder{.model = model,
                                     .prompt = request.prompt,
                                     .style_prompt = request.style_prompt,
                                     .audio_references = request.audio_media_tokens,
                                     .image_references = request.image_media_tokens,
                                     .keep_lyrics = request.keep_lyrics,
                                     .is_instrumental = request.is_instrumental,
                                     .is_loopable = request.is_loopable,
                                     .bpm = request.bpm,
                                     .musical_key = request.musical_key,
                                     .sample_rate_hz = request.sample_rate_hz,
                                     .speed = request.speed,
                                     .volume = request.volume,
                                     .pitch = request.pitch,
                                     .idempotency_token = request.idempotency_token};
}

static const MediaKind<Request, GenerateAudioRequestBuilder> audio_kind{
    .validate = validate_audio_request,
    .prompt_records = prompt_records,
    .hydrate = hydrate_to_router_request,
    .rules = {.fal_category = mysql_queries::FalJobCategory::Audio,
              .name = "Audio",
              .qualifier = "audio ",
              .build_failed = "Failed to build2 for audio v2 pipeline",
              .price_failed = "Failed to build2 audio cost estimate for v2",
              .finalize_failed = "Failed to finalize v2 audio draft",
              .send_failed = "v2 audio generation failed",
              .jobs = {{RouterProvider::Fal, "fal audio job", "fal audio inference job"},
                       {RouterProvider::VezeroWeb, "vezero_web audio job",
                        "vezero_web audio inference job (order_id={})"}}},
};

http::Response omni_gen_audio_generate_handler(Call& call) { return answer(call, generate_media<audio_kind>); }
http::Response omni_gen_audio_cost_handler(Call& call) { return answer(call, quote_media<audio_kind>); }
