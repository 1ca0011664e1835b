#pragma once
#include "service/job/provider_poller/poller.h"

// Asks GMI Cloud about the job's video. One that has failed keeps its charge.
PollOutcome poll_one_job(const JobDependencies& with, const PendingProviderJob& job);
void process_failed_job(const Worker& worker, const PendingProviderJob& job, const std::string& reason);
