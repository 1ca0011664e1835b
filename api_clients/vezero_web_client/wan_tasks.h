#pragma once
// Tasks for Vezero that generate videos with Wan 3.0.
#include "api_clients/vezero_web_client/requests.h"
#include "api_clients/vezero_web_client/task_options.h"

enum class Wan3p0TaskKind : uint8_t { TextToVideo, ImageToVideo, RefToVideo };
constexpr auto words_of(Wan3p0TaskKind) { return words("text-to-video", "image-to-video", "ref-to-video"); }

// Media that don't belong to the `kind` of the task are not sent.
struct GenerateWan3p0Request {
  Wan3p0TaskKind kind = Wan3p0TaskKind::TextToVideo;
  bool is_prime = false;
  std::string prompt;
  VezeroAspectRatio aspect_ratio = VezeroAspectRatio::Landscape16x9;                // no 21:9
  VezeroOutputResolution output_resolution = VezeroOutputResolution::SevenTwentyP;  // 4K is ordered as 1080p
  uint8_t duration_seconds = 5;
  std::optional<uint32_t> maybe_seed;
  std::optional<bool> maybe_generate_audio;
  std::optional<std::string> maybe_start_frame_url, maybe_end_frame_url;
  VezeroUrls reference_image_urls, reference_video_urls, reference_audio_urls;
  std::optional<uint32_t> maybe_total_reference_video_duration_millis;
};

VezeroCostAmount calculate_costs(const GenerateWan3p0Request& request, VezeroPricing pricing = VezeroPricing::Standard);
// Returns the task as JSON. If it exceeds one of the model's limits, returns an InvalidRequestField.
Result<std::string, VezeroWebError> build_api_params(const GenerateWan3p0Request& request);
VezeroTaskResult generate_wan_3p0(const VezeroWebClient& client, const GenerateWan3p0Request& request);
