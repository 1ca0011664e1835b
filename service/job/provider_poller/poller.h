#pragma once
// The workers that follow jobs at a provider are one poller: a pass lists the pending jobs and hands them, one after
// the other, to the provider's own function. That asks about the job and completes it (complete_job.h), fails it
// (fail_job.h) or leaves it for the next pass. Nothing is remembered between passes, and nothing is given up on that
// the provider may still deliver.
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

// Gone: the provider doesn't know the job or no longer has its result, and the job is older than a day. Until then it
// may just not be there yet.
enum class PollOutcome : uint8_t { Answered, NotAnswered, Gone };
// Of an answer by which there is no such job, or no result of it.
PollOutcome outcome_without_result(const PendingProviderJob& job);
// Of a status request that has failed with this HTTP status.
PollOutcome outcome_of_failure(const PendingProviderJob& job, int status);

struct Poller {
  InferenceJobExternalThirdParty provider;
  PollOutcome (*poll_one_job)(const JobDependencies& with, const PendingProviderJob& job);
  void (*process_failed_job)(const Worker& worker, const PendingProviderJob& job, const std::string& reason);
  // Of a pass. It fails with the database, or when the provider answers none of its questions.
  std::chrono::milliseconds pause_after_success, pause_after_failure;
  bool stops_between_jobs = false;  // and not only between passes

  struct Texts {
    std::string_view jobs;              // "Found 2 pending JOBS job(s)."
    std::string_view failed_list = {};  // stands before the database's error
    std::string_view failed_pass = "Error in poll iteration";
    std::string_view stopped;
    bool logs_empty_passes = false;
  } texts;
};

// Returns when the stop flag is set. Of several processes, as during a roll-out, one polls and the others stand by:
// two would store every result twice.
void main_loop(const JobDependencies& with, const Poller& poller);
