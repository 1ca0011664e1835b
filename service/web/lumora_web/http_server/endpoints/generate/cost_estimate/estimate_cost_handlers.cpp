// Estimates what a generation would cost. Anyone may ask. Nothing is charged, stored or sent to a provider.
#include "api_clients/zentile/zentile_router/router.h"
#include "api_clients/zentile/zentile_router/splat_plan.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/endpoints/generate/cost_estimate/generation_mode.h"

using reflect::Flattened;

namespace {

// If a model doesn't offer what is requested, estimates the cheaper alternative.
template <class Builder>
Result<GenerationCostEstimate> in_house_cost(Builder builder) {
  builder.request_mismatch_mitigation_strategy = RequestMismatchMitigationStrategy::PayLessDowngrade;
  return TRY(build2(builder)).estimate_cost();
}

enum class ImageMode : uint8_t { TextToImage, ImageEdit };
constexpr auto words_of(ImageMode) { return words("text_to_image", "image_edit"); }

struct EstimateImageCostRequest {
  CommonImageModel model;
  GenerationProvider provider;
  GenerationMode<ImageMode, ImageMode::ImageEdit> generation_mode;  // doesn't affect the price
  std::optional<CommonAspectRatio> aspect_ratio;
  std::optional<CommonResolution> resolution;
  std::optional<CommonQuality> quality;
  std::optional<uint16_t> image_batch_count;
};
Result<GenerationCostEstimate> cost_of(const EstimateImageCostRequest& request) {
  return in_house_cost(GenerateImageRequestBuilder{.model = request.model,
                                                   .image_batch_count = request.image_batch_count,
                                                   .aspect_ratio = request.aspect_ratio,
                                                   .resolution = request.resolution,
                                                   .quality = request.quality});
}

enum class VideoMode : uint8_t { TextToVideo, StartFrameToVideo, StartAndEndFrameToVideo, ReferenceImageToVideo };
constexpr auto words_of(VideoMode) {
  return words("text_to_video", "start_frame_to_video", "start_and_end_frame_to_video", "reference_image_to_video");
}

struct EstimateVideoCostRequest {
  CommonVideoModel model;
  GenerationProvider provider;
  GenerationMode<VideoMode, VideoMode::ReferenceImageToVideo> generation_mode;  // only affects the length
  std::optional<CommonAspectRatio> aspect_ratio;
  std::optional<CommonResolution> resolution;
  std::optional<uint16_t> duration_seconds, video_batch_count;
  std::optional<bool> generate_audio;
};

// Returns the requested length, unless the model makes another one from the media of this mode.
std::optional<uint16_t> seconds_to_price(const EstimateVideoCostRequest& request) {
  using enum VideoMode;
  const MediaFileToken any;
  GenerateVideoRequestBuilder video{.model = request.model, .duration_seconds = request.duration_seconds};
  VideoMode mode = request.generation_mode.type;
  if (mode == StartFrameToVideo || mode == StartAndEndFrameToVideo) video.start_frame = any;
  if (mode == StartAndEndFrameToVideo) video.end_frame = any;
  if (mode == ReferenceImageToVideo) video.reference_images = std::vector{any};
  auto seconds = seconds_set_by_media(video);
  return seconds ? seconds : request.duration_seconds;
}

Result<GenerationCostEstimate> cost_of(const EstimateVideoCostRequest& request) {
  if (request.model == CommonVideoModel::Seedance2p0Ultra || request.model == CommonVideoModel::Seedance2p0UltraFast)
    return fail(fmt::format("Model is not supported: {}", variant_name(request.model)));
  return in_house_cost(GenerateVideoRequestBuilder{.model = request.model,
                                                   .resolution = request.resolution,
                                                   .aspect_ratio = request.aspect_ratio,
                                                   .duration_seconds = seconds_to_price(request),
                                                   .video_batch_count = request.video_batch_count,
                                                   .generate_audio = request.generate_audio});
}

struct EstimateSplatCostRequest {
  CommonSplatModel model;
  GenerationProvider provider;
  std::optional<bool> has_reference_image;  // doesn't affect the price
};
Result<GenerationCostEstimate> cost_of(const EstimateSplatCostRequest& request) {
  auto plan = GenerateSplatRequest{.model = request.model}.build();
  if (!plan) return fail(fmt::format("model {} is not supported by this endpoint", variant_name(request.model)));
  return plan->estimate_costs();
}

struct EstimateCostResponse {
  bool success = true;
  Flattened<GenerationCostEstimate> estimate;
};

enum class EstimateCostErrorType : uint8_t { InvalidProviderForModel, InvalidInput };
constexpr auto words_of(EstimateCostErrorType) { return words("invalid_provider_for_model", "invalid_input"); }

struct EstimateCostError {
  bool success = false;
  EstimateCostErrorType error_type;
  std::string error_message;
};

template <class Request>
Result<EstimateCostResponse, CommonWebError> estimate_cost(Call&, Request request) {
  auto refuse = [](EstimateCostErrorType type, std::string message) {
    return fail(CommonWebError::bad_input_tailored(EstimateCostError{.error_type = type, .error_message = message}));
  };
  if (request.provider != GenerationProvider::Zentile)
    return refuse(EstimateCostErrorType::InvalidProviderForModel,
                  fmt::format("RouterProvider '{}' is not supported for model '{}'", request.provider,
                              variant_name(request.model)));
  auto estimate = cost_of(request);
  if (!estimate) return refuse(EstimateCostErrorType::InvalidInput, estimate.error().display());
  return EstimateCostResponse{.estimate = *estimate};
}

}  // namespace

http::Response estimate_image_cost_handler(Call& call) { return answer(call, estimate_cost<EstimateImageCostRequest>); }
http::Response estimate_video_cost_handler(Call& call) { return answer(call, estimate_cost<EstimateVideoCostRequest>); }
http::Response estimate_splat_cost_handler(Call& call) { return answer(call, estimate_cost<EstimateSplatCostRequest>); }
