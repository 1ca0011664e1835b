#pragma once
// Checks that the router or the partner site would otherwise make only after the charge and the uploads.
#include "schema/zentile_api_defs/omni_gen/requests.h"
#include "service/web/lumora_web/http_server/endpoints/omni_gen/reference_videos.h"

bool is_wan_3p0(CommonVideoModel model);

Result<void, CommonWebError> validate_video_request(const OmniGenVideoCostAndGenerateRequest& request);

// Checks the length limits of Wan 3.0. Returns the total length of the reference videos, rounded up to whole seconds.
Result<uint16_t, CommonWebError> validate_wan_3p0_reference_duration(uint16_t output_seconds,
                                                                     const ReferenceVideos& videos);
