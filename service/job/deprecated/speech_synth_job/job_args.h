#pragma once
// Everything that the jobs need. Only the thread that processes the jobs uses it, so it needs no locks.
#include "api_clients/cloud_storage/legacy_bucket_client.h"
#include "lib/caching/multi_item_ttl_cache.h"
#include "lib/jobs_common/common_env.h"
#include "lib/jobs_common/job_progress_reporter.h"
#include "schema/database/mysql_queries/queries/tts/synthesizing.h"
#include "service/job/deprecated/speech_synth_job/caching/cache_miss_strategizer.h"
#include "service/job/deprecated/speech_synth_job/caching/semi_persistent_cache_dir.h"
#include "service/job/deprecated/speech_synth_job/caching/virtual_lfu_cache.h"
#include "service/job/deprecated/speech_synth_job/http_clients/sidecar_clients.h"
#include "service/job/worker/worker.h"

struct JobWorkerDetails {
  std::string worker_hostname;
  std::optional<std::string> maybe_k8s_node_name, maybe_k8s_pod_name;
  bool is_on_prem = false;
  bool is_debug_worker = false;  // processes only debug requests
};

struct JobHttpClients {
  TtsInferenceSidecarClient tts_inference_sidecar_client;
  TtsSidecarHealthCheckClient tts_sidecar_health_check_client;
};

struct MultiCacheMissStrategizer {
  CacheMissStrategizer memory_strategizer;  // for models that are on the disk
  CacheMissStrategizer disk_strategizer;
};

struct JobArgs {
  using ModelRecordCache = MultiItemTtlCache<std::string, mysql_queries::TtsModelForInferenceRecord>;

  const Worker& worker;
  ModelRecordCache tts_model_record_cache;
  JobWorkerDetails worker_details;
  CommonEnv common_env;
  std::optional<uint8_t> maybe_minimum_priority;

  LegacyBucketClient private_bucket_client, public_bucket_client;  // for models, and for results
  JobHttpClients http_clients;
  JobProgressReporterBuilder job_progress_reporter;

  SemiPersistentCacheDir semi_persistent_cache;
  std::filesystem::path download_temp_directory;  // files can be moved from here into the cache by renaming them
  std::string waveglow_vocoder_model_filename, hifigan_vocoder_model_filename, hifigan_superres_vocoder_model_filename;
  VirtualLfuCache virtual_model_lfu;
  MultiCacheMissStrategizer cache_miss_strategizers;

  static Result<JobArgs> read_from_env(const Worker& worker);
  std::string get_worker_name() const;
};
