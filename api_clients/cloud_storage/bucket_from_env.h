#pragma once
#include "api_clients/cloud_storage/legacy_bucket_client.h"

// The bucket that a setting names, in the store of ACCESS_KEY, SECRET_KEY, REGION_NAME and S3_COMPATIBLE_ENDPOINT_URL.
Result<LegacyBucketClient> bucket_from_env(const char* name_setting,
                                           std::optional<std::string_view> default_endpoint = {});
