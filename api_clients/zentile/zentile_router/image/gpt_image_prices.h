#pragma once
// Our prices for the GPT Image models. They depend on shape and quality. Some models also charge for each input image.
#include "api_clients/zentile/zentile_router/image/image_model.h"

namespace zentile_router {

uint64_t gpt_image_1_price(const ImagePlan& plan);
uint64_t gpt_image_1p5_price(const ImagePlan& plan);
uint64_t gpt_image_2_price(const ImagePlan& plan);
uint64_t gpt_image_2p5_price(const ImagePlan& plan);

}  // namespace zentile_router
