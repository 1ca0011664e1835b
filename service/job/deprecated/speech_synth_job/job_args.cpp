/*
 * Builds the JobArgs from environment variables when the worker starts. read_from_env calls one
 * helper for each group of settings, and the first error ends it, so no partly filled JobArgs gets
 * out. Most settings have defaults, but the sidecar's hostname is required. Besides reading, it
 * creates the cache folders and tries out whether downloads can be renamed into them.
 */
#include "service/job/deprecated/speech_synth_job/job_args.h"

#include "api_clients/cloud_storage/bucket_from_env.h"
#include "lib/easyenv/env.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/scoped_temp_dir.h"
#include "lib/log/log.h"
#include "lib/text/parse_number.h"

namespace fs = std::filesystem;

static JobWorkerDetails read_worker_details(const std::string& hostname) {
  JobWorkerDetails details{.worker_hostname = hostname,
                           .maybe_k8s_node_name = get_env_string_optional("K8S_NODE_NAME"),
                           .maybe_k8s_pod_name = get_env_string_optional("K8S_POD_NAME"),
                           .is_on_prem = get_env_bool_or_default("IS_ON_PREM", false),
                           .is_debug_worker = get_env_bool_or_default("IS_DEBUG_WORKER", false)};
  log_info("Is on-premises: {}", details.is_on_prem);
  log_info("Is debug worker? {}", details.is_debug_worker);
  return details;
}

static Result<LegacyBucketClient> read_bucket(const char* name_setting) {
  return bucket_from_env(name_setting, "https://storage.googleapis.com");
}

// Both clients get the same hostname. Only the health check's address is parsed here, so a
// malformed hostname is already noticed at the start.
static Result<JobHttpClients> read_sidecar() {
  auto hostname = TRY(get_env_string_required("TTS_INFERENCE_SIDECAR_HOSTNAME"));
  log_info("Sidecar hostname: {}", quoted_text(hostname));
  auto health_check_client = TRY(TtsSidecarHealthCheckClient::for_host(hostname));
  return JobHttpClients{{hostname}, health_check_client};
}

// Returns true if files can be renamed from one folder into the other. This has to be tried, because it fails even
// between two mounts of the same file system.
static bool can_rename_between(const fs::path& from, const fs::path& to) {
  // Renaming a folder onto another one works if the target is empty, as the new probe folder is.
  // If either probe can't be created, the answer is false as well.
  auto source = ScopedTempDirCreator(from).new_tempdir("probe"), target = ScopedTempDirCreator(to).new_tempdir("probe");
  return source && target && std::rename(source->path().c_str(), target->path().c_str()) == 0;
}

static Result<void> read_directories(JobArgs& args) {
  fs::path downloads = get_env_string_or_default("DOWNLOAD_TEMP_DIR", "/tmp");
  // The download folder must already exist, whereas the cache folders are created below.
  TRY(filesys::check_directory_exists(downloads));
  SemiPersistentCacheDir cache{get_env_string_or_default("SEMIPERSISTENT_CACHE_DIR", "/tmp")};
  // This comes before the probe, which needs the cache's root to exist.
  TRY(cache.create_directories());
  if (!can_rename_between(downloads, cache.root)) {
    log_warn("Files can't be moved from DOWNLOAD_TEMP_DIR into the model cache. Downloading into the cache's folder.");
    // From here on, downloads and cached files share one root, so that moving a file is a rename
    // within it.
    downloads = cache.root;
  }
  args.download_temp_directory = downloads;
  args.semi_persistent_cache = cache;
  return {};
}

static Result<CacheMissStrategizer> read_strategizer(const char* max_cold_setting, int64_t max_cold_default,
                                                     const char* forget_setting, int64_t forget_default) {
  // Both settings are in milliseconds. A model is loaded once its misses span more than max_cold,
  // and a gap longer than forget starts the count again.
  std::chrono::milliseconds max_cold(TRY(get_env_num<int64_t>(max_cold_setting, max_cold_default)));
  std::chrono::milliseconds forget(TRY(get_env_num<int64_t>(forget_setting, forget_default)));
  return CacheMissStrategizer(max_cold, forget);
}

static Result<void> read_model_settings(JobArgs& args) {
  args.waveglow_vocoder_model_filename =
      get_env_string_or_default("TTS_WAVEGLOW_VOCODER_MODEL_FILENAME", "waveglow.pth");
  args.hifigan_vocoder_model_filename = get_env_string_or_default("TTS_HIFIGAN_VOCODER_MODEL_FILENAME", "hifigan.pth");
  args.hifigan_superres_vocoder_model_filename =
      get_env_string_or_default("TTS_HIFIGAN_SUPERRES_VOCODER_MODEL_FILENAME", "hifigan_superres.pth");
  // A setting of 0 is refused by with_capacity and ends the start with an error.
  auto capacity = TRY(get_env_num<uint64_t>("SIDECAR_MAX_SYNTHESIZER_MODELS", 3));
  args.virtual_model_lfu = TRY(VirtualLfuCache::with_capacity(capacity));
  args.cache_miss_strategizers.memory_strategizer =
      TRY(read_strategizer("MEMORY_MAX_COLD_DURATION_MILLIS", 5000, "MEMORY_CACHE_FORGET_DURATION_MILLIS", 60000));
  // By default, a model that isn't on the disk must be in demand for more than 20 s before it is
  // downloaded, against 5 s for one that only has to be loaded into memory.
  args.cache_miss_strategizers.disk_strategizer =
      TRY(read_strategizer("DISK_MAX_COLD_DURATION_MILLIS", 20000, "DISK_CACHE_FORGET_DURATION_MILLIS", 120000));
  return {};
}

static Result<std::optional<uint8_t>> read_minimum_priority() {
  auto text = get_env_string_optional("MAYBE_MINIMUM_PRIORITY");
  // Without the setting there is no minimum, which differs from a minimum of 0. Text that can't be
  // parsed is an error and isn't treated as unset.
  if (!text) return std::nullopt;
  auto priority = parse_number<uint8_t>(*text);
  if (!priority) return fail(fmt::format("MAYBE_MINIMUM_PRIORITY: {}", priority.error()));
  return *priority;
}

Result<JobArgs> JobArgs::read_from_env(const Worker& worker) {
  auto record_lifetime = TRY(get_env_millis("TTS_MODEL_RECORD_CACHE_MILLIS", 300000));
  // JobArgs keeps only a reference to the worker, so the worker must outlive it. The model records
  // are kept for 300000 ms, or 5 minutes, by default.
  JobArgs args{worker, ModelRecordCache::create_with_duration(record_lifetime)};
  args.worker_details = read_worker_details(worker.container.hostname);
  args.private_bucket_client = TRY(read_bucket("PRIVATE_BUCKET_NAME"));
  args.public_bucket_client = TRY(read_bucket("PUBLIC_BUCKET_NAME"));
  args.http_clients = TRY(read_sidecar());
  args.common_env = TRY(CommonEnv::read_from_env());
  TRY(read_directories(args));
  TRY(read_model_settings(args));
  args.maybe_minimum_priority = TRY(read_minimum_priority());
  log_info("Using 'MAYBE_MINIMUM_PRIORITY' of {}", debug(args.maybe_minimum_priority));
  args.job_progress_reporter = TRY(JobProgressReporterBuilder::from_env());
  return args;
}

std::string JobArgs::get_worker_name() const {
  const auto& details = worker_details;
  // The node name wins over the pod name, and the hostname is used only if both are unset.
  return details.maybe_k8s_node_name.value_or(details.maybe_k8s_pod_name.value_or(details.worker_hostname));
}
