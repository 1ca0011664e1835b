#include "api_clients/cloud_storage/bucket_from_env.h"

#include "lib/easyenv/env.h"

// Long enough to transfer the largest files to or from a slow store. A transfer that stalls fails much earlier.
static constexpr std::chrono::minutes default_timeout(15);

Result<LegacyBucketClient> bucket_from_env(const char* name_setting, std::optional<std::string_view> default_endpoint) {
  auto access_key = TRY(get_env_string_required("ACCESS_KEY"));
  auto secret_key = TRY(get_env_string_required("SECRET_KEY"));
  auto region = TRY(get_env_string_required("REGION_NAME"));
  auto name = TRY(get_env_string_required(name_setting));
  auto endpoint = default_endpoint ? get_env_string_or_default("S3_COMPATIBLE_ENDPOINT_URL", *default_endpoint)
                                   : TRY(get_env_string_required("S3_COMPATIBLE_ENDPOINT_URL"));
  auto timeout = get_env_duration_seconds_or_default("BUCKET_TIMEOUT_SECONDS", default_timeout);
  return LegacyBucketClient::create(access_key, secret_key, region, name, endpoint, std::nullopt, timeout);
}
