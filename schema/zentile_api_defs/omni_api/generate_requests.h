/*
 * Describes video and image generation for API key holders as plain data with optional fields. The
 * structs follow OmniGenVideoCostAndGenerateRequest and OmniGenImageCostAndGenerateRequest, but
 * add a URL field beside the media tokens and, for video, have no estimate_only. A field added to
 * one family may therefore be needed in the other too.
 */
#pragma once
// The requests with which programs that have an API key start a generation. Each medium is either a media file or a
// public URL, never both.
#include "schema/zentile_api_defs/omni_gen/requests.h"

struct OmniApiVideoGenerateRequest {
  std::optional<std::string> idempotency_token;
  std::optional<CommonVideoModel> model;
  std::optional<std::string> prompt;
  std::optional<std::string> negative_prompt;
  // The struct itself can hold both the token and the URL of a medium, so the rule against giving
  // both has to be checked by code that reads the request.
  std::optional<MediaFileToken> start_frame_image_media_token;
  std::optional<std::string> start_frame_image_url;
  std::optional<MediaFileToken> end_frame_image_media_token;
  std::optional<std::string> end_frame_image_url;
  std::optional<std::vector<MediaFileToken>> reference_image_media_tokens;
  std::optional<std::vector<std::string>> reference_image_urls;
  std::optional<std::vector<MediaFileToken>> reference_video_media_tokens;
  std::optional<std::vector<std::string>> reference_video_urls;
  std::optional<std::vector<MediaFileToken>> reference_audio_media_tokens;
  std::optional<std::vector<std::string>> reference_audio_urls;
  // Characters are given by token only; unlike the images, videos and audio above, they have no
  // URL form.
  std::optional<std::vector<CharacterToken>> reference_character_tokens;
  std::optional<CommonResolution> resolution;
  std::optional<CommonAspectRatio> aspect_ratio;
  std::optional<CommonBitrate> bitrate;
  reflect::OmitEmpty<CommonVideoOutputFormat> output_format;
  std::optional<CommonQuality> quality;
  std::optional<uint16_t> duration_seconds;
  std::optional<uint16_t> video_batch_count;
  std::optional<bool> generate_audio;
};

struct OmniApiImageGenerateRequest {
  std::optional<std::string> idempotency_token;
  std::optional<CommonImageModel> model;
  std::optional<std::string> prompt;
  std::optional<std::vector<MediaFileToken>> image_media_tokens;
  std::optional<std::vector<std::string>> image_urls;
  std::optional<CommonResolution> resolution;
  std::optional<CommonAspectRatio> aspect_ratio;
  std::optional<CommonQuality> quality;
  std::optional<uint16_t> image_batch_count;
  // As in OmniGenImageCostAndGenerateRequest, these three are for models that move the camera.
  std::optional<double> adjust_horizontal_angle;
  std::optional<double> adjust_vertical_angle;
  std::optional<double> adjust_zoom;
};
