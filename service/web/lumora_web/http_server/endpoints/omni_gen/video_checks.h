#pragma once
// What the router or the partner site would refuse only after the charge and the uploads.
#include "schema/zentile_api_defs/omni_gen/requests.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

bool is_wan_3p0(CommonVideoModel model);

// Images that a request doesn't name yet, since they have still to be fetched.
struct ImagesByUrl {
  bool start_frame = false;
  size_t references = 0;
};
Result<void, CommonWebError> validate_video_request(const OmniGenVideoCostAndGenerateRequest& request,
                                                    ImagesByUrl by_url);

// Gives the references' seconds in all.
Result<uint16_t, CommonWebError> validate_wan_3p0_reference_duration(
    uint16_t output_seconds, const std::vector<std::optional<uint64_t>>& reference_millis);
