#pragma once
// Image sizes for GPT Image 2 and 2.5. They accept either the name of a size, such as "landscape_4_3", or a size in
// pixels. We send pixels if the caller also chose a resolution ("1K" to "4K"), unless the size is "auto".
#include "api_clients/fal_client/fal_input.h"

struct CustomImageSize {
  uint32_t width, height;
  bool operator==(const CustomImageSize&) const = default;
};

CustomImageSize compute_custom_image_size(std::string_view size, std::string_view resolution);

namespace fal_models {
void complete_gpt_image_2(FalInput& input);
void complete_gpt_image_2p5(FalInput& input);
uint64_t gpt_image_2p5_price(const FalInput& input);
}  // namespace fal_models
