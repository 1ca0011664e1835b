/*
 * Records in the database that a job has failed, and derives the failure category from the wording
 * of the provider's reason.
 */
#include "service/job/provider_poller/fail_job.h"

#include "lib/log/log.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/generic_inference/mark_jobs.h"

void mark_job_failed(const Worker& worker, const PendingProviderJob& job, const std::string& reason,
                     std::optional<FrontendFailureCategory> category) {
  // The same text is passed for both reason parameters.
  auto marked = mysql_queries::mark_job_failed_by_token(worker.mysql, job.job_token, reason, reason, category);
  if (!marked)
    log_error("Error marking job {} as failed: error with query: {}", job.job_token, marked.error().display());
}

std::optional<FrontendFailureCategory> failure_category_of(std::string_view reason,
                                                           std::optional<std::string_view> own_phrase) {
  // Only the reason is put in lower case, so phrases must be given in lower case to match.
  // "Violates our policy" is found by "violates".
  auto says = [lower = to_lower(reason)](std::string_view phrase) { return lower.contains(phrase); };
  if (says("violates") || says("platform rules") || says("please modify") || (own_phrase && says(*own_phrase)))
    return FrontendFailureCategory::ModelRulesViolation;
  return std::nullopt;
}
