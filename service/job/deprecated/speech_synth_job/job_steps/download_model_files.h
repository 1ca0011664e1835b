#pragma once
#include "service/job/deprecated/speech_synth_job/job_args.h"
#include "service/job/deprecated/speech_synth_job/job_steps/process_single_job_error.h"

// The paths of the model files in the disk cache.
struct ModelFiles {
  std::filesystem::path waveglow_vocoder, hifigan_vocoder, hifigan_superres_vocoder;
  std::optional<std::filesystem::path> custom_vocoder;
  std::filesystem::path synthesizer;
};

// Downloads the files that aren't cached yet, and returns the paths of all files.
JobResult<ModelFiles> download_model_files(const JobArgs& args, uint64_t job_id,
                                           const mysql_queries::TtsModelForInferenceRecord& model,
                                           const JobProgressReporter& progress);
