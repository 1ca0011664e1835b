#pragma once
#include "api_clients/cloud_storage/legacy_bucket_client.h"

// Returns a client for the bucket that the setting `name_setting` names. The store is configured by ACCESS_KEY,
// SECRET_KEY, REGION_NAME and S3_COMPATIBLE_ENDPOINT_URL.
Result<LegacyBucketClient> bucket_from_env(const char* name_setting,
                                           std::optional<std::string_view> default_endpoint = {});
