#pragma once
// Clients for the sidecar, over plain HTTP. The HTTP status of its responses is ignored. Only the flags in the
// responses and the files that it writes show whether it succeeded.
#include <filesystem>

#include "lib/deprecated/tts_common/text_pipeline_type.h"
#include "schema/public/enums/model_weights.h"

// All paths are absolute and on the shared disk.
struct InferenceRequest {
  pretrained::VocoderType vocoder_type;
  std::string waveglow_vocoder_checkpoint_path;
  std::string hifigan_vocoder_checkpoint_path;
  std::string hifigan_superres_vocoder_checkpoint_path;
  std::string synthesizer_checkpoint_path;
  std::string inference_text;
  uint32_t max_decoder_steps;
  TextPipelineType text_pipeline_type;
  bool use_default_mel_multiply_factor;
  std::optional<double> maybe_custom_mel_multiply_factor;
  std::string output_audio_filename;
  std::string output_spectrogram_filename;
  std::string output_metadata_filename;
  std::optional<std::string> maybe_clear_synthesizer_checkpoint_path;  // the model to unload from the sidecar's memory
};

struct FileMetadata {
  std::optional<uint64_t> duration_millis;
  std::optional<std::string> mimetype;
  uint64_t file_size_bytes;
};
Result<FileMetadata> read_metadata_file(const std::filesystem::path& file);

struct TtsInferenceSidecarClient {
  std::string hostname;  // with the port
  std::chrono::milliseconds timeout = std::chrono::minutes(30);

  // Any response counts as a success.
  Result<void> request_inference(const InferenceRequest& request) const;
};

struct TtsSidecarHealthCheckClient {
  struct HealthCheckResponse {
    bool success;
    bool is_healthy;
  };
  std::string status_url;

  static Result<TtsSidecarHealthCheckClient> for_host(std::string_view hostname);
  Result<HealthCheckResponse> request_health_check() const;
};
