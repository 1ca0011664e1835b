#pragma once
// Tasks for Vezero that generate videos with the Seedance models or HappyHorse.
#include "api_clients/vezero_web_client/requests.h"
#include "api_clients/vezero_web_client/task_options.h"

enum class VezeroModelType : uint8_t {
  Seedance2Pro,        // up to 4K
  Seedance2Fast,       // up to 720p
  Seedance2Mini,       // up to 720p
  Seedance2p5Preview,  // up to 720p; references only, no characters
  Seedance2p5,         // up to 1080p; frames, or references if there are no frames; no characters
  HappyHorse1p0        // 720p and 1080p, no 21:9; a start frame only; up to 4 videos
};
constexpr auto words_of(VezeroModelType) {
  return words("seedance-20", "seedance2-fast", "seedance2.0-mini", "seedance2-5-preview", "seedance2-5",
               "happyhorse1.0");
}

enum class VezeroOutputFormat : uint8_t { Mp4, Mov };
constexpr auto words_of(VezeroOutputFormat) { return words("mp4", "mov"); }

// If a Seedance 2.0 model gets references, the frames are ignored.
struct WorkflowRunTaskRequest {
  VezeroModelType model_type = VezeroModelType::Seedance2Pro;
  std::string prompt;
  VezeroAspectRatio aspect_ratio = VezeroAspectRatio::Landscape16x9;
  // If the model doesn't offer this resolution, 720p is ordered and charged.
  VezeroOutputResolution output_resolution = VezeroOutputResolution::SevenTwentyP;
  uint8_t duration_seconds = 5;
  uint8_t batch_count = 1;  // up to 8
  std::optional<std::string> start_frame_url, end_frame_url;
  VezeroUrls reference_image_urls, reference_video_urls, reference_audio_urls;
  std::optional<std::vector<std::string>> character_ids;
  std::optional<bool> use_face_blur_hack;
  bool high_bitrate = false;
  std::optional<VezeroOutputFormat> maybe_output_format;  // Seedance 2.5 only
  std::optional<bool> maybe_generate_audio;               // not for Seedance 2.5 Preview and HappyHorse
  // The length of the reference videos. It is only used for the price of Seedance 2.5, and never sent.
  std::optional<uint8_t> total_input_seconds;
};

// The price depends on the number of media but not on their URLs, so it can be calculated before they are uploaded.
struct VezeroVideoCosts {
  VezeroCostAmount total, base;
  std::optional<VezeroCostAmount> maybe_reference_video_surcharge;  // only for the Seedance 2.0 models
};
VezeroVideoCosts calculate_costs(const WorkflowRunTaskRequest& request,
                                 VezeroPricing pricing = VezeroPricing::Standard);

std::string build_batch_request(const WorkflowRunTaskRequest& request);
VezeroTaskResult workflow_run_task(const VezeroWebClient& client, const WorkflowRunTaskRequest& request);
// Orders a video with the older form of a task, for Seedance 2.0 or its Fast model. It contains the frame size in
// pixels.
VezeroTaskResult generate_video(const VezeroWebClient& client, const WorkflowRunTaskRequest& request);
