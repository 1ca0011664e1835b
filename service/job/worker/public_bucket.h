#pragma once
#include "api_clients/cloud_storage/bucket_from_env.h"

// Nobody waits for a worker, so it gives the store more time than the server does.
inline Result<LegacyBucketClient> public_bucket_from_env() {
  return bucket_from_env("PUBLIC_BUCKET_NAME", std::chrono::minutes(5));
}
