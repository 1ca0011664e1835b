#pragma once
#include "service/job/provider_poller/poller.h"

// Polls World Labs for the job's operation. Stores a finished world. Refunds a failed job, and marks it as failed only
// then.
PollOutcome poll_one_job(const JobDependencies& with, const PendingProviderJob& job);
void process_failed_job(const Worker& worker, const PendingProviderJob& job, const std::string& reason);
