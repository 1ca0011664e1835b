#pragma once
// The kinds that programs with an API key order too.
#include "schema/zentile_api_defs/omni_gen/requests.h"
#include "service/web/lumora_web/http_server/endpoints/omni_gen/generation_pipeline.h"

using VideoKind = MediaKind<OmniGenVideoCostAndGenerateRequest, GenerateVideoRequestBuilder>;
extern const VideoKind video_kind;

using ImageKind =
    MediaKind<OmniGenImageCostAndGenerateRequest, GenerateImageRequestBuilder, OmniGenImageGenerateResponse>;
extern const ImageKind image_kind;

// What an order will cost at least: its media may still have to be fetched and measured. An order that nobody could
// make is refused.
Result<uint64_t, CommonWebError> least_price(const OmniGenVideoCostAndGenerateRequest& request);
Result<uint64_t, CommonWebError> least_price(const OmniGenImageCostAndGenerateRequest& request);
