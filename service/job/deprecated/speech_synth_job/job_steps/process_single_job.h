#pragma once
#include "service/job/deprecated/speech_synth_job/job_args.h"
#include "service/job/deprecated/speech_synth_job/job_steps/process_single_job_error.h"

// Claims a job, generates the speech and stores the result. If another worker has claimed the job, that is a success,
// too. After a failure, the job still has the status "started", and the caller must update it.
JobResult<void> process_single_job(JobArgs& args, const mysql_queries::AvailableSpeechSynthJob& job,
                                   mysql_queries::TtsModelForInferenceRecord model);
