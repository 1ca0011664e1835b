#pragma once
#include "service/job/provider_poller/poller.h"

// Polls GMI Cloud for the job's video. A failed job isn't refunded.
PollOutcome poll_one_job(const JobDependencies& with, const PendingProviderJob& job);
void process_failed_job(const Worker& worker, const PendingProviderJob& job, const std::string& reason);
