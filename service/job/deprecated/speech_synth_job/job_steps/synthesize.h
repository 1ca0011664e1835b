#pragma once
#include "lib/files/scoped_temp_dir.h"
#include "service/job/deprecated/speech_synth_job/job_args.h"
#include "service/job/deprecated/speech_synth_job/job_steps/process_single_job_error.h"

// What the sidecar has made.
struct Synthesis {
  ScopedTempDir folder;
  InferenceRequest request;  // names the files in it
  FileMetadata metadata;
};

// Fetches the models that are missing, and has the job's text spoken.
JobResult<Synthesis> synthesize(JobArgs& args, const mysql_queries::AvailableSpeechSynthJob& job,
                                const mysql_queries::TtsModelForInferenceRecord& model,
                                const JobProgressReporter& progress);
