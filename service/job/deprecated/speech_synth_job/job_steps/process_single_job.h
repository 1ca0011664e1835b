#pragma once
#include "service/job/deprecated/speech_synth_job/job_args.h"
#include "service/job/deprecated/speech_synth_job/job_steps/process_single_job_error.h"

// From the claim to the stored result. A job that another worker has taken is a success too. After a failure the job is
// still "started": the caller marks it.
JobResult<void> process_single_job(JobArgs& args, const mysql_queries::AvailableSpeechSynthJob& job,
                                   mysql_queries::TtsModelForInferenceRecord model);
