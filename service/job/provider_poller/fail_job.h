#pragma once
#include "service/job/provider_poller/poller.h"

// Users see the reason. A job that can't be marked stays pending, and that is logged.
void mark_job_failed(const Worker& worker, const PendingProviderJob& job, const std::string& reason,
                     std::optional<FrontendFailureCategory> category);

// A violation of the model's rules where the reason sounds like one; a provider may have a phrase of its own for that.
std::optional<FrontendFailureCategory> failure_category_of(std::string_view reason,
                                                           std::optional<std::string_view> own_phrase = std::nullopt);
