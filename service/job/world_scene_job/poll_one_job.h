#pragma once
#include "service/job/provider_poller/poller.h"

// Asks World Labs about the job's operation. A finished world is stored; a failed one is refunded, and only then
// marked.
PollOutcome poll_one_job(const JobDependencies& with, const PendingProviderJob& job);
void process_failed_job(const Worker& worker, const PendingProviderJob& job, const std::string& reason);
