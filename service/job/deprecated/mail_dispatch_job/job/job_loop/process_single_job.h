#pragma once
#include "schema/database/mysql_queries/queries/mail_dispatch_jobs/dispatching.h"
#include "service/job/deprecated/mail_dispatch_job/job_dependencies.h"

enum class ProcessSingleJobSuccessCase : uint8_t { JobCompleted, JobSkippedForRoutingTagMismatch, LockNotObtained };
constexpr auto words_of(ProcessSingleJobSuccessCase) {
  return words("JobCompleted", "JobSkippedForRoutingTagMismatch", "LockNotObtained");
}

struct ProcessSingleJobError {
  enum Kind : uint8_t {
    InvalidJob,  // can never succeed, because of its stored values
    Other,       // may succeed later
    NotYetImplemented,
  } kind;
  std::string text = {};
  std::string debug() const;
};

// Claims the job, sends its email and marks it as done. If this fails, the caller must record the failure.
Result<ProcessSingleJobSuccessCase, ProcessSingleJobError> process_single_job(
    const JobDependencies& dependencies, const mysql_queries::AvailableMailDispatchJob& job);
