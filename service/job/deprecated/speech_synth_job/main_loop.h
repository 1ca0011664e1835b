#pragma once
#include "service/job/deprecated/speech_synth_job/job_args.h"

// Until the worker is to stop. A job that has begun is finished first.
void main_loop(JobArgs& args);
