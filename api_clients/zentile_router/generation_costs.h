#pragma once
// What the system charges for a generation, told before it is ordered. Whoever makes the medium in the end, these are
// the system's own prices, and not to be worked out from the provider's. Where a model doesn't offer what is asked for,
// the cheaper way out counts. An error is a text for the client.
#include "schema/public/enums/generation_options.h"
#include "schema/public/enums/models.h"

struct GenerationCostEstimate {
  std::optional<uint64_t> cost_in_credits, cost_in_usd_cents;
  bool is_free = false, is_unlimited = false, is_rate_limited = false, has_watermark = false;

  static GenerationCostEstimate of_cents(uint64_t cents) { return {cents, cents}; }  // a credit is a cent
};

struct ImageOptions {
  std::optional<CommonAspectRatio> aspect_ratio;
  std::optional<CommonResolution> resolution;
  std::optional<CommonQuality> quality;
  std::optional<uint16_t> image_batch_count;
};
// Of images made from a prompt alone.
Result<GenerationCostEstimate> estimate_image_cost(CommonImageModel model, const ImageOptions& options);

struct VideoOptions {
  std::optional<CommonAspectRatio> aspect_ratio;  // costs nothing
  std::optional<CommonResolution> resolution;
  std::optional<uint16_t> duration_seconds, video_batch_count;
  std::optional<bool> generate_audio;  // a model that can makes sound unless told not to
};
// Of videos made from a prompt alone.
Result<GenerationCostEstimate> estimate_video_cost(CommonVideoModel model, const VideoOptions& options);
