#pragma once
// Tasks for Vezero that generate images with Midjourney or Seedream 5.0 Pro.
#include "api_clients/vezero_web_client/requests.h"
#include "api_clients/vezero_web_client/task_options.h"

enum class VezeroMidjourneyModel : uint8_t { V7, V7Niji, V8 };
constexpr auto words_of(VezeroMidjourneyModel) { return words("midjourney-v7", "midjourney-v7-niji", "midjourney-v8"); }

enum class VezeroMidjourneyQuality : uint8_t { Quarter, Half, Full };
constexpr auto words_of(VezeroMidjourneyQuality) { return words("0.25", "0.5", "1"); }

struct VezeroGenerateImageRequest {
  VezeroMidjourneyModel model = VezeroMidjourneyModel::V7;
  std::string prompt;
  VezeroAspectRatio aspect_ratio = VezeroAspectRatio::Square1x1;  // not Auto
  std::optional<std::string> negative_prompt;
  std::optional<uint16_t> stylize, weird;
  std::optional<uint8_t> chaos;
  std::optional<VezeroMidjourneyQuality> quality;
  bool raw_mode = false;
  uint8_t batch_count = 1;  // up to 4
  VezeroUrls reference_image_urls;
};
VezeroCostAmount calculate_costs(const VezeroGenerateImageRequest& request);
VezeroTaskResult generate_image(const VezeroWebClient& client, const VezeroGenerateImageRequest& request);

enum class VezeroSeedream5p0ProResolution : uint8_t { OneK, TwoK };
constexpr auto words_of(VezeroSeedream5p0ProResolution) { return words("1k", "2k"); }

struct GenerateSeedream5p0ProRequest {
  std::string prompt;
  VezeroAspectRatio aspect_ratio = VezeroAspectRatio::Auto;  // not 9:21, 5:4 or 4:5
  VezeroSeedream5p0ProResolution resolution = VezeroSeedream5p0ProResolution::TwoK;
  uint8_t batch_count = 1;          // up to 8
  VezeroUrls reference_image_urls;  // up to 14
};
VezeroTaskResult generate_seedream_5p0_pro(const VezeroWebClient& client, const GenerateSeedream5p0ProRequest& request);
