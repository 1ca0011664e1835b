/*
 * Turns one job and its model record into speech files in a temporary folder. The model files are
 * fetched first, then everything the sidecar needs is gathered in one InferenceRequest, which also
 * names the output files. The sidecar writes those files on the shared disk, so a job succeeds
 * only if they exist after the request. Folder, request and metadata are handed on together,
 * because the request's paths are valid only while the folder lives.
 */
#include "service/job/deprecated/speech_synth_job/job_steps/synthesize.h"

#include "lib/deprecated/tts_common/clean_symbols.h"
#include "lib/files/filesys/filesys.h"
#include "lib/log/log.h"
#include "service/job/deprecated/speech_synth_job/job_steps/download_model_files.h"
#include "service/job/deprecated/speech_synth_job/job_steps/seconds_to_decoder_steps.h"

using namespace mysql_queries;

static Result<pretrained::VocoderType> vocoder_type_of(const TtsModelForInferenceRecord& model) {
  auto type = pretrained::VocoderType::HifiGanSuperResolution;
  // Only a missing name keeps the default. A stored name that from_str doesn't know fails the job.
  if (const auto& stored = model.maybe_default_pretrained_vocoder)
    type = TRY(from_str<pretrained::VocoderType>(*stored));
  log_info("With pretrained vocoder: {}", variant_name(type));
  return type;
}

// Unlike in vocoder_type_of, an unknown stored name isn't an error here: the type is then guessed
// from the model's creation date.
static TextPipelineType text_pipeline_of(const TtsModelForInferenceRecord& model) {
  auto stored = find_str<TextPipelineType>(model.text_pipeline_type.value_or(""));
  auto type = stored.value_or(guess_text_pipeline_heuristic(model.created_at));
  log_info("With text pipeline type `{} ` (or guess: {})", debug(model.text_pipeline_type), variant_name(type));
  return type;
}

// A custom vocoder takes the place of the HiFi-GAN file whichever vocoder type was chosen. The
// WaveGlow and super-resolution paths stay as they are.
static std::string hifigan_checkpoint_of(const ModelFiles& files) {
  if (!files.custom_vocoder) log_info("using pretrained HiFi-GAN vocoder");
  else log_info("using custom user-trained HiFi-GAN vocoder: {}", quoted_text(files.custom_vocoder->string()));
  return files.custom_vocoder.value_or(files.hifigan_vocoder);
}

static Result<InferenceRequest> describe(const AvailableSpeechSynthJob& job, const TtsModelForInferenceRecord& model,
                                         const ModelFiles& files, const std::filesystem::path& folder) {
  auto vocoder_type = TRY(vocoder_type_of(model));
  return InferenceRequest{
      .vocoder_type = vocoder_type,
      .waveglow_vocoder_checkpoint_path = files.waveglow_vocoder,
      .hifigan_vocoder_checkpoint_path = hifigan_checkpoint_of(files),
      .hifigan_superres_vocoder_checkpoint_path = files.hifigan_superres_vocoder,
      .synthesizer_checkpoint_path = files.synthesizer,
      .inference_text = clean_symbols(job.raw_inference_text),
      .max_decoder_steps = seconds_to_decoder_steps(job.max_duration_seconds),
      .text_pipeline_type = text_pipeline_of(model),
      .use_default_mel_multiply_factor = model.use_default_mel_multiply_factor,
      .maybe_custom_mel_multiply_factor = model.maybe_custom_mel_multiply_factor,
      .output_audio_filename = folder / "output.wav",
      .output_spectrogram_filename = folder / "spectrogram.json",
      .output_metadata_filename = folder / "metadata.json",
  };
}

// Nothing may fail between the update of virtual_model_lfu and the request. Otherwise, the sidecar would keep a model
// in memory forever.
static Result<void> run_inference(JobArgs& args, InferenceRequest request) {
  // Refers to this function's own copy of the request, so the caller's copy doesn't name the model
  // to unload.
  auto& unload = request.maybe_clear_synthesizer_checkpoint_path;
  // The key is the checkpoint path. If there is room for one model, a request for a second model
  // yields the path of the first, and repeating it yields nothing.
  unload = args.virtual_model_lfu.insert_returning_replaced(request.synthesizer_checkpoint_path);
  if (unload) log_warn("Remove model from LFU cache: {}", quoted_text(*unload));

  log_info("Running TTS inference...");
  log_info("Expected output audio filename: {}", quoted_text(request.output_audio_filename));
  log_info("Expected output spectrogram filename: {}", quoted_text(request.output_spectrogram_filename));
  log_info("Expected output metadata filename: {}", quoted_text(request.output_metadata_filename));
  if (unload) log_warn("Unload model from sidecar: {}", quoted_text(*unload));
  return args.http_clients.tts_inference_sidecar_client.request_inference(request);
}

static Result<FileMetadata> check_output(const InferenceRequest& request) {
  log_info("Checking that output files exist...");
  TRY(filesys::check_file_exists(request.output_audio_filename));
  TRY(filesys::check_file_exists(request.output_spectrogram_filename));
  TRY(filesys::check_file_exists(request.output_metadata_filename));
  auto metadata = TRY(read_metadata_file(request.output_metadata_filename));
  // The values live on in the result. Later steps can't read this file again, although the request
  // still names it.
  filesys::safe_delete_file(request.output_metadata_filename);
  return metadata;
}

JobResult<Synthesis> synthesize(JobArgs& args, const AvailableSpeechSynthJob& job,
                                const TtsModelForInferenceRecord& model, const JobProgressReporter& progress) {
  auto files = TRY(download_model_files(args, job.id, model, progress));

  log_info("Creating tempdir for inference results.");
  // An early return below destroys this object, and the files go with it.
  auto folder =
      TRY(on_disk(ScopedTempDirCreator::auto_setup().new_tempdir(fmt::format("temp_tts_inference_{}", job.id))));
  // An unknown vocoder name fails here, before the LFU cache changes, so the cache still matches
  // the sidecar.
  auto request = TRY(describe(job, model, files, folder.path()));
  TRY(on_disk(filesys::file_write_bytes(folder.path() / "inference_input.txt", request.inference_text)));

  progress.log_status("running inference");
  TRY(run_inference(args, request));
  auto metadata = TRY(check_output(request));
  return Synthesis{std::move(folder), std::move(request), std::move(metadata)};
}
