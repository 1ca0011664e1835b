#pragma once
// The requests that ask for the price of a generation or start it. Both have the same body. Every key is optional here,
// because the endpoints and the router check what a model needs.
#include "lib/reflect/type.h"
#include "schema/public/enums/generation_options.h"
#include "schema/public/enums/models.h"
#include "schema/public/tokens/tokens.h"

// The total durations of the client's references, so that the server needn't measure them for a price estimate. Charges
// are never based on them.
struct EstimateFields {
  std::optional<uint32_t> total_input_video_duration_millis;
  std::optional<uint32_t> total_input_audio_duration_millis;
};

struct OmniGenVideoCostAndGenerateRequest {
  std::optional<std::string> idempotency_token;
  std::optional<CommonVideoModel> model;
  std::optional<std::string> prompt;
  std::optional<std::string> negative_prompt;
  std::optional<MediaFileToken> start_frame_image_media_token;
  std::optional<MediaFileToken> end_frame_image_media_token;
  std::optional<std::vector<MediaFileToken>> reference_image_media_tokens;
  std::optional<std::vector<MediaFileToken>> reference_video_media_tokens;
  std::optional<std::vector<MediaFileToken>> reference_audio_media_tokens;
  std::optional<std::vector<CharacterToken>> reference_character_tokens;
  std::optional<CommonResolution> resolution;
  std::optional<CommonAspectRatio> aspect_ratio;
  std::optional<CommonBitrate> bitrate;
  reflect::OmitEmpty<CommonVideoOutputFormat> output_format;
  std::optional<CommonQuality> quality;  // ignored by all video models
  std::optional<uint16_t> duration_seconds;
  std::optional<uint16_t> video_batch_count;
  std::optional<bool> generate_audio;
  std::optional<EstimateFields> estimate_only;
};

struct OmniGenImageCostAndGenerateRequest {
  std::optional<std::string> idempotency_token;
  std::optional<CommonImageModel> model;
  std::optional<std::string> prompt;
  std::optional<std::vector<MediaFileToken>> image_media_tokens;
  std::optional<CommonResolution> resolution;
  std::optional<CommonAspectRatio> aspect_ratio;
  std::optional<CommonQuality> quality;
  std::optional<uint16_t> image_batch_count;
  // The next three are for models that move the camera.
  std::optional<double> adjust_horizontal_angle;
  std::optional<double> adjust_vertical_angle;
  std::optional<double> adjust_zoom;
};

struct OmniGenAudioCostAndGenerateRequest {
  std::optional<std::string> idempotency_token;
  std::optional<CommonAudioModel> model;
  std::optional<std::string> prompt;
  std::optional<std::string> style_prompt;
  std::optional<std::vector<MediaFileToken>> audio_media_tokens;
  std::optional<std::vector<MediaFileToken>> image_media_tokens;
  std::optional<bool> keep_lyrics;
  std::optional<bool> is_instrumental;
  std::optional<bool> is_loopable;
  std::optional<uint16_t> bpm;
  std::optional<CommonMusicalKey> musical_key;
  std::optional<uint32_t> sample_rate_hz;
  std::optional<double> speed;   // a factor
  std::optional<double> volume;  // a factor
  std::optional<double> pitch;   // in semitones
};

struct OmniGenMeshCostAndGenerateRequest {
  std::optional<std::string> idempotency_token;
  std::optional<CommonMeshModel> model;
  std::optional<std::string> prompt;
  std::optional<std::vector<MediaFileToken>> reference_image_media_tokens;
  std::optional<MediaFileToken> front_image_media_token;
  std::optional<MediaFileToken> back_image_media_token;
  std::optional<MediaFileToken> left_image_media_token;
  std::optional<MediaFileToken> right_image_media_token;
  reflect::OmitEmpty<MediaFileToken> input_mesh_media_token;
  std::optional<CommonMeshOutputType> mesh_output_type;
  std::optional<CommonPolygonType> polygon_type;
  std::optional<uint64_t> face_count;
  std::optional<bool> enable_pbr;
  reflect::OmitEmpty<bool> enable_texture;
  reflect::OmitEmpty<CommonMeshQuality> texture_quality;
  reflect::OmitEmpty<CommonMeshQuality> geometry_quality;
};

struct OmniGenSplatCostAndGenerateRequest {
  std::optional<std::string> idempotency_token;
  std::optional<CommonSplatModel> model;
  std::optional<std::string> prompt;
  std::optional<std::vector<MediaFileToken>> reference_image_media_tokens;
  std::optional<MediaFileToken> reference_video_media_token;
  std::optional<bool> is_panoramic;  // whether the only reference image is a panorama
  std::optional<bool> disable_recaption;
};
