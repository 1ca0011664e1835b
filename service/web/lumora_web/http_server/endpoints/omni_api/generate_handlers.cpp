// Endpoints of the unified API with which programs generate videos and images. They need an API key, and may name their
// media by URL.
#include "schema/zentile_api_defs/omni_api/generate_requests.h"
#include "service/web/lumora_web/http_server/endpoints/omni_api/url_inputs.h"
#include "service/web/lumora_web/http_server/endpoints/omni_gen/media_kinds.h"
#include "service/web/lumora_web/http_server/endpoints/omni_gen/video_checks.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/wallets/wallet_charge.h"
#include "service/web/lumora_web/http_server/web_utils/unpaid_fetch.h"

using enum UrlMediaKind;

static Result<void, CommonWebError> check_request(std::span<const UrlInput> inputs) {
  for (const auto& input : inputs) TRY(input.check_mutually_exclusive());
  for (const auto& input : inputs) TRY(input.check_url_format());
  for (const auto& input : inputs) input.set_placeholder_tokens();
  return {};
}

static Result<GenerationCaller, CommonWebError> identify_key_owner(const Call& call) {
  auto key = TRY(require_api_key_user(call));
  return GenerationCaller{.user = key.user_token, .platform = PlatformType::ApiKey};
}

using Fetch = std::optional<runtime::UsageByAddress::Entry>;

static Result<Fetch, CommonWebError> begin_fetch(std::span<const UrlInput> inputs) {
  if (std::ranges::none_of(inputs, &UrlInput::is_given)) return std::nullopt;
  return TRY(begin_unpaid_fetch());
}

// Fetches the inputs only if the payer can afford the least price of the order.
static Result<void, CommonWebError> ingest_if_payable(const Call& call, const UserToken& payer,
                                                      std::span<const UrlInput> inputs, const auto& request,
                                                      Fetch fetch) {
  if (!fetch) return {};
  TRY(require_balance(call.server, payer, TRY(least_price(request))));
  return ingest(call, payer, inputs);
}

// ---- Videos ----

static OmniGenVideoCostAndGenerateRequest to_omni_gen_request(const OmniApiVideoGenerateRequest& request) {
  return {.idempotency_token = request.idempotency_token,
          .model = request.model,
          .prompt = request.prompt,
          .negative_prompt = request.negative_prompt,
          .start_frame_image_media_token = request.start_frame_image_media_token,
          .end_frame_image_media_token = request.end_frame_image_media_token,
          .reference_image_media_tokens = request.reference_image_media_tokens,
          .reference_video_media_tokens = request.reference_video_media_tokens,
          .reference_audio_media_tokens = request.reference_audio_media_tokens,
          .reference_character_tokens = request.reference_character_tokens,
          .resolution = request.resolution,
          .aspect_ratio = request.aspect_ratio,
          .bitrate = request.bitrate,
          .output_format = request.output_format,
          .quality = request.quality,
          .duration_seconds = request.duration_seconds,
          .video_batch_count = request.video_batch_count,
          .generate_audio = request.generate_audio};
}

static Result<OmniGenGenerateResponse, CommonWebError> generate_video(Call& call, OmniApiVideoGenerateRequest request) {
  log_info("request: {}", debug(request));
  auto video = to_omni_gen_request(request);
  const UrlInput inputs[] = {
      {Image, "start_frame_image_media_token", video.start_frame_image_media_token, "start_frame_image_url",
       request.start_frame_image_url},
      {Image, "end_frame_image_media_token", video.end_frame_image_media_token, "end_frame_image_url",
       request.end_frame_image_url},
      {Image, "reference_image_media_tokens", video.reference_image_media_tokens, "reference_image_urls",
       request.reference_image_urls},
      {Video, "reference_video_media_tokens", video.reference_video_media_tokens, "reference_video_urls",
       request.reference_video_urls},
      {Audio, "reference_audio_media_tokens", video.reference_audio_media_tokens, "reference_audio_urls",
       request.reference_audio_urls},
  };
  TRY(check_request(inputs));
  TRY(validate_video_request(video));
  TRY(payments_error_test(video.prompt.value_or("")));
  auto caller = TRY(identify_key_owner(call));
  // Otherwise, a repeated order could fail for another reason: its URLs may have expired, or the wallet may be empty.
  TRY(check_idempotency_token_unused(call, caller, video.idempotency_token));
  TRY(ingest_if_payable(call, caller.user, inputs, video, TRY(begin_fetch(inputs))));
  TRY(use_idempotency_token(call, caller, video.idempotency_token));
  return run_authenticated_generation<video_kind>(call, caller, video, json::write(video));
}

http::Response omni_api_video_generate_handler(Call& call) { return answer(call, generate_video); }

// ---- Images ----

static OmniGenImageCostAndGenerateRequest to_omni_gen_request(const OmniApiImageGenerateRequest& request) {
  return {.idempotency_token = request.idempotency_token,
          .model = request.model,
          .prompt = request.prompt,
          .image_media_tokens = request.image_media_tokens,
          .resolution = request.resolution,
          .aspect_ratio = request.aspect_ratio,
          .quality = request.quality,
          .image_batch_count = request.image_batch_count,
          .adjust_horizontal_angle = request.adjust_horizontal_angle,
          .adjust_vertical_angle = request.adjust_vertical_angle,
          .adjust_zoom = request.adjust_zoom};
}

static Result<OmniGenImageGenerateResponse, CommonWebError> generate_image(Call& call,
                                                                           OmniApiImageGenerateRequest request) {
  log_info("request: {}", debug(request));
  const UrlInput images(Image, "image_media_tokens", request.image_media_tokens, "image_urls",
                        std::exchange(request.image_urls, {}));
  TRY(check_request({&images, 1}));
  TRY(payments_error_test(request.prompt.value_or("")));
  auto caller = TRY(identify_key_owner(call));
  auto fetch = TRY(begin_fetch({&images, 1}));
  TRY(use_idempotency_token(call, caller, request.idempotency_token));
  TRY(ingest_if_payable(call, caller.user, {&images, 1}, to_omni_gen_request(request), std::move(fetch)));
  return run_authenticated_generation<image_kind>(call, caller, to_omni_gen_request(request), json::write(request));
}

http::Response omni_api_image_generate_handler(Call& call) { return answer(call, generate_image); }
