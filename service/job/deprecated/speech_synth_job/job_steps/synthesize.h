#pragma once
#include "lib/files/scoped_temp_dir.h"
#include "service/job/deprecated/speech_synth_job/job_args.h"
#include "service/job/deprecated/speech_synth_job/job_steps/process_single_job_error.h"

// The output of the sidecar.
struct Synthesis {
  ScopedTempDir folder;
  InferenceRequest request;  // contains the paths of the files in the folder
  FileMetadata metadata;
};

// Downloads missing models, and generates speech from the job's text.
JobResult<Synthesis> synthesize(JobArgs& args, const mysql_queries::AvailableSpeechSynthJob& job,
                                const mysql_queries::TtsModelForInferenceRecord& model,
                                const JobProgressReporter& progress);
