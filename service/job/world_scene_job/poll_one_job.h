#pragma once
#include "service/job/provider_poller/poller.h"

// Asks World Labs about the job's operation. A finished world is stored; a failed one is refunded, and only then
// marked.
void poll_one_job(const JobDependencies& with, const PendingProviderJob& job);
