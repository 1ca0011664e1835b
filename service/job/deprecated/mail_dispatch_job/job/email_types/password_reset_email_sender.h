#pragma once
#include "service/job/deprecated/mail_dispatch_job/job/job_loop/process_single_job.h"

// Sends the email, which is always in English and comes from the voice site.
Result<void, ProcessSingleJobError> send_password_reset_email(const JobDependencies& dependencies,
                                                              const mysql_queries::AvailableMailDispatchJob& job);
