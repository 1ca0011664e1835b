/*
 * Refuses video requests that break the limits of their model, in two stages.
 * validate_video_request needs only the request, so it can run before any lookup or download.
 * validate_wan_3p0_reference_duration needs measured lengths, so it runs once the reference videos
 * have been looked up and, if necessary, fetched.
 */
#include "service/web/lumora_web/http_server/endpoints/omni_gen/video_checks.h"

#include "service/web/lumora_web/http_server/endpoints/generate/seedance_limits.h"
#include "service/web/lumora_web/http_server/endpoints/omni_gen/generation_pipeline.h"

using enum CommonVideoModel;

// Being listed here brings both the batch range of 1 to 4 and the limits on prompt and references.
static constexpr CommonVideoModel seedance_2p0_limit_models[] = {Seedance2p0,         Seedance2p0Fast,
                                                                 Seedance2p0BytePlus, Seedance2p0BytePlusFast,
                                                                 Seedance2p0Mini,     Seedance2p0BytePlusMini};
// These share only the batch range; the Seedance 2.0 limits on prompt and references don't apply
// to them.
static constexpr CommonVideoModel other_partner_batch_models[] = {
    HappyHorse1p0, Seedance2p0BytePlusUltra, Seedance2p0BytePlusUltraFast, Seedance2p0BytePlusUltraMini,
    Seedance2p5,   Seedance2p5Ultra};

bool is_wan_3p0(CommonVideoModel model) { return model == Wan3p0 || model == Wan3p0Prime; }

static bool has_seedance_2p0_limits(CommonVideoModel model) {
  return std::ranges::count(seedance_2p0_limit_models, model);
}

static Result<void, CommonWebError> validate_vezero_batch_count(CommonVideoModel model, uint16_t count) {
  // A model that is in neither list and isn't Wan 3.0 passes with any count.
  bool is_batch_model = has_seedance_2p0_limits(model) || std::ranges::count(other_partner_batch_models, model);
  if (is_batch_model && (count < 1 || count > 4))
    return refuse_request("video_batch_count must be between 1 and 4 for this model");
  if (is_wan_3p0(model) && count != 1) return refuse_request("video_batch_count must be 1 for Wan 3.0 models");
  return {};
}

Result<void, CommonWebError> validate_video_request(const OmniGenVideoCostAndGenerateRequest& request) {
  // Not an error yet: the hydration refuses a missing model later.
  if (!request.model) return {};
  // A missing count is taken as 1, which each of the rules accepts.
  TRY(validate_vezero_batch_count(*request.model, request.video_batch_count.value_or(1)));
  size_t references = count_of(request.reference_image_media_tokens);
  // An end frame alone doesn't count as an image.
  bool has_image = request.start_frame_image_media_token || references > 0;
  if (request.model == GrokImagineVideo1p5 && !has_image) return refuse_request("Image is required");
  if (has_seedance_2p0_limits(*request.model)) return validate_seedance_2p0_limits(request.prompt, references);
  return {};
}

Result<uint16_t, CommonWebError> validate_wan_3p0_reference_duration(uint16_t output_seconds,
                                                                     const ReferenceVideos& videos) {
  uint64_t total = 0;
  for (const auto& video : videos) {
    auto millis = video.maybe_measured_millis;
    if (!millis) return refuse_request("Could not determine a Wan reference video's duration");
    // Both bounds are allowed: exactly 1000 and exactly 15'000 milliseconds pass.
    if (*millis < 1000 || *millis > 15'000)
      return refuse_request("Each Wan reference video must be between 1 and 15 seconds");
    total += *millis;
    if (total > 15'000) return refuse_request("Wan reference videos must total at most 15 seconds");
  }
  // Compares exact milliseconds, not rounded seconds. Videos of 12'400 ms with 17 seconds of
  // output make 29'400 and pass; with 18 seconds they make 30'400 and are refused. Without videos
  // only the output length counts.
  if (total + 1000 * output_seconds > 30'000)
    return refuse_request("Wan reference video duration plus output duration must not exceed 30 seconds");
  return billed_seconds(total);
}
