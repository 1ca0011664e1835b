/*
 * Holds the options of a request for a video, image, mesh, splat or audio clip. `build2` turns
 * such a record into an order for the provider named in it, or into an error, and `as_served`
 * returns a copy that is redirected from Zentile to the provider that really serves the model.
 * Options are held in `std::optional`, so that an absent value can be told from a false, zero or
 * empty one. Only `model` has no default.
 */
#pragma once
// Requests to the generation router, with one record per kind of medium. If an option is absent, the model decides.
#include "api_clients/zentile/zentile_router/media_refs.h"
#include "schema/public/enums/generation_options.h"
#include "schema/public/enums/models.h"

// Zentile is this system itself. Its price is what we charge, whichever provider generates the medium.
enum class RouterProvider : uint8_t { Zentile, Fal, GmiCloud, GrokApi, VezeroWeb, WorldLabs };
// The names follow the order of the enumerators, so a new enumerator needs its name at the same
// place.
constexpr auto words_of(RouterProvider) {
  return words("Zentile", "Fal", "GmiCloud", "GrokApi", "VezeroWeb", "WorldLabs");
}

// Decides what happens if the model doesn't offer a requested value: use the more expensive replacement, use the
// cheaper one, or fail.
enum class RequestMismatchMitigationStrategy : uint8_t { PayMoreUpgrade, PayLessDowngrade, ErrorOut };
constexpr auto words_of(RequestMismatchMitigationStrategy) {
  return words("PayMoreUpgrade", "PayLessDowngrade", "ErrorOut");
}

// The tests fill these records with designated initializers, which must follow the order of the
// members.
struct GenerateVideoRequestBuilder {
  CommonVideoModel model;
  RouterProvider provider = RouterProvider::Zentile;
  std::optional<std::string> prompt, negative_prompt;
  std::optional<MediaRef> start_frame, end_frame;
  std::optional<MediaListRef> reference_images, reference_videos, reference_audio;
  std::optional<std::vector<CharacterToken>> reference_character_tokens;
  std::optional<CommonResolution> resolution;
  std::optional<CommonAspectRatio> aspect_ratio;
  std::optional<CommonBitrate> bitrate;
  std::optional<CommonVideoOutputFormat> maybe_output_format;
  // The tests expect an absent batch count to stand for one video, and a count of 0 to be refused.
  std::optional<uint16_t> duration_seconds, video_batch_count;
  std::optional<bool> generate_audio;
  // Influences the price: for seedance_2p5 with one reference video, the tests expect 143 cents at
  // 3 seconds, 270 at 12 and 555 if the length is absent.
  std::optional<uint16_t> total_reference_video_input_seconds;  // measured by the caller
  // Empty braces select the enumerator with the value 0, PayMoreUpgrade, so its place in the
  // enumeration matters.
  RequestMismatchMitigationStrategy request_mismatch_mitigation_strategy = {};
  std::optional<std::string> idempotency_token;
};

struct GenerateImageRequestBuilder {
  CommonImageModel model;
  RouterProvider provider = RouterProvider::Zentile;
  std::optional<std::string> prompt;
  std::optional<MediaListRef> image_inputs;
  std::optional<uint16_t> image_batch_count;
  std::optional<CommonAspectRatio> aspect_ratio;
  std::optional<CommonResolution> resolution;
  std::optional<CommonQuality> quality;
  std::optional<double> horizontal_angle, vertical_angle, zoom;  // only for models that change the camera angle
  RequestMismatchMitigationStrategy request_mismatch_mitigation_strategy = {};
  std::optional<std::string> idempotency_token;
};

struct GenerateMeshRequestBuilder {
  CommonMeshModel model;
  RouterProvider provider = RouterProvider::Zentile;
  std::optional<std::string> prompt;
  std::optional<MediaListRef> reference_images;
  std::optional<MediaRef> front_image, back_image, left_image, right_image, input_mesh;
  // Wider than what reaches the provider: the tests expect 4294967296 to be cut to 4294967295 for
  // hunyuan_3d_3 at fal.
  std::optional<uint64_t> face_count;
  std::optional<CommonPolygonType> polygon_type;
  std::optional<bool> enable_pbr, enable_texture;
  std::optional<CommonMeshQuality> texture_quality, geometry_quality;
  std::optional<CommonMeshOutputType> mesh_output_type;
  RequestMismatchMitigationStrategy request_mismatch_mitigation_strategy = {};
  std::optional<std::string> idempotency_token;
};

struct GenerateSplatRequestBuilder {
  CommonSplatModel model;
  RouterProvider provider = RouterProvider::Zentile;
  std::optional<std::string> prompt;
  std::optional<MediaListRef> reference_images;
  std::optional<MediaRef> reference_video;
  std::optional<bool> is_panoramic, disable_recaption;
  RequestMismatchMitigationStrategy request_mismatch_mitigation_strategy = {};
  std::optional<std::string> idempotency_token;
};

struct GenerateAudioRequestBuilder {
  CommonAudioModel model;
  RouterProvider provider = RouterProvider::Zentile;
  std::optional<std::string> prompt, style_prompt;
  std::optional<MediaListRef> audio_references, image_references;
  std::optional<bool> keep_lyrics, is_instrumental, is_loopable;
  std::optional<uint16_t> bpm;
  std::optional<CommonMusicalKey> musical_key;
  std::optional<uint32_t> sample_rate_hz;
  // `speed` and `volume` are factors and `pitch` is in semitones. Seed Audio limits them to 0.5 to
  // 2 and to -12 to 12.
  std::optional<double> speed, volume, pitch;
  RequestMismatchMitigationStrategy request_mismatch_mitigation_strategy = {};
  std::optional<std::string> idempotency_token;
};
