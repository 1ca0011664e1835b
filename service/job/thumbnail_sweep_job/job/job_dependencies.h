/*
 * Bundles references for the functions of the sweep. The objects referred to must outlive it.
 */
#pragma once
#include "api_clients/cloud_storage/legacy_bucket_client.h"
#include "service/job/thumbnail_sweep_job/startup/worker_config.h"
#include "service/job/worker/worker.h"

struct JobDependencies {
  const Worker& worker;
  const LegacyBucketClient& public_bucket;
  const WorkerConfig& config;
};
