#pragma once
#include "service/job/provider_poller/poller.h"

// Asks GMI Cloud about the job's video. One that has failed keeps its charge.
void poll_one_job(const JobDependencies& with, const PendingProviderJob& job);
