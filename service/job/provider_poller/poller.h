#pragma once
// The loop of all workers that poll a provider for the results of jobs. Each pass lists the pending jobs and hands
// them, one after the other, to the provider's own function. That function requests the state of the job, and then
// completes it (complete_job.h), marks it as failed (fail_job.h) or leaves it for the next pass. Nothing is remembered
// between passes. A job isn't given up while the provider may still deliver its result.
#include "api_clients/cloud_storage/legacy_bucket_client.h"
#include "api_clients/provider_settings.h"
#include "schema/database/mysql_queries/queries/generic_inference/pending_provider_jobs.h"
#include "service/job/worker/worker.h"

using mysql_queries::PendingProviderJob;

struct JobDependencies {
  const Worker& worker;
  LegacyBucketClient public_bucket;
  ProviderSettings provider;
};

inline constexpr std::chrono::seconds status_request_timeout(30);

// Gone means that the provider doesn't know the job or no longer has its result, and that the job is older than a day.
// Before that, the provider may just not have it yet.
enum class PollOutcome : uint8_t { Answered, NotAnswered, Gone };
// Classifies a response that says that there is no such job, or no result of it.
PollOutcome outcome_without_result(const PendingProviderJob& job);
// Classifies a status request that failed with this HTTP status.
PollOutcome outcome_of_failure(const PendingProviderJob& job, int status);

struct Poller {
  InferenceJobExternalThirdParty provider;
  PollOutcome (*poll_one_job)(const JobDependencies& with, const PendingProviderJob& job);
  void (*process_failed_job)(const Worker& worker, const PendingProviderJob& job, const std::string& reason);
  // The pauses after a pass. A pass fails if the database fails, or if all status requests do.
  std::chrono::milliseconds pause_after_success, pause_after_failure;
  bool stops_between_jobs = false;  // checks the stop flag between jobs, and not only between passes

  struct Texts {
    std::string_view jobs;              // "Found 2 pending JOBS job(s)."
    std::string_view failed_list = {};  // precedes the database's error
    std::string_view failed_pass = "Error in poll iteration";
    std::string_view stopped;
    bool logs_empty_passes = false;
  } texts;
};

// Polls until the stop flag is set. If there are several processes, as during a deployment, one of them polls and the
// others stand by, because two would store every result twice.
void main_loop(const JobDependencies& with, const Poller& poller);
