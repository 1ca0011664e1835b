#pragma once
#include "service/job/provider_poller/poller.h"

// Marks a job as failed. Users see the reason. If the database fails, that is logged and the job stays pending.
void mark_job_failed(const Worker& worker, const PendingProviderJob& job, const std::string& reason,
                     std::optional<FrontendFailureCategory> category);

// Returns ModelRulesViolation if the reason sounds like one. `own_phrase` is another phrase with which the provider
// reports such violations.
std::optional<FrontendFailureCategory> failure_category_of(std::string_view reason,
                                                           std::optional<std::string_view> own_phrase = std::nullopt);
