#pragma once
#include "service/job/deprecated/speech_synth_job/job_args.h"

// Processes jobs until the worker is stopped. The current job is finished first.
void main_loop(JobArgs& args);
