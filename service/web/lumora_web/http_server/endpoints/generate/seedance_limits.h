#pragma once
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// Checks limits of the partner site, which would reject the request only after the charge and the uploads.
Result<void, CommonWebError> validate_seedance_2p0_limits(const std::optional<std::string>& prompt,
                                                          size_t image_references);
