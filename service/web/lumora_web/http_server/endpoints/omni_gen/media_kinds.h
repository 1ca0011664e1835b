#pragma once
// The kinds that programs with an API key can order, too.
#include "schema/zentile_api_defs/omni_gen/requests.h"
#include "service/web/lumora_web/http_server/endpoints/omni_gen/generation_pipeline.h"

using VideoKind = MediaKind<OmniGenVideoCostAndGenerateRequest, GenerateVideoRequestBuilder>;
extern const VideoKind video_kind;

using ImageKind =
    MediaKind<OmniGenImageCostAndGenerateRequest, GenerateImageRequestBuilder, OmniGenImageGenerateResponse>;
extern const ImageKind image_kind;

// Returns the lowest price that an order can have. The final price may depend on media that have yet to be fetched and
// measured. Fails if the order isn't possible.
Result<uint64_t, CommonWebError> least_price(const OmniGenVideoCostAndGenerateRequest& request);
Result<uint64_t, CommonWebError> least_price(const OmniGenImageCostAndGenerateRequest& request);
