#pragma once
#include "service/job/deprecated/mail_dispatch_job/job_dependencies.h"

// Processes jobs until the worker is stopped. The current job is finished first.
void main_loop(const JobDependencies& dependencies);
