#pragma once
#include "service/job/deprecated/mail_dispatch_job/job_dependencies.h"

// Until the worker is to stop. A batch that has begun is finished first.
void main_loop(const JobDependencies& dependencies);
