/*
 * Describes a webhook in two stages. parse_raw_webhook_payload reads the outer JSON strictly, so a
 * missing id or an unknown status is an error, but it leaves the inner payload as raw JSON.
 * hydrate_webhook_contents then takes that structure and reads the inner payload leniently into a
 * variant of results, a job error or a delivery error. The enums have lists of words that tie
 * their values to the spelling in JSON.
 */
#pragma once
// The payload that fal posts to the webhook when a job has finished or failed.
#include <variant>

#include "lib/json/json.h"

enum class RawWebhookStatus : uint8_t { Ok, Error };
constexpr auto words_of(RawWebhookStatus) { return words("OK", "ERROR"); }
// These spellings are accepted besides the current ones. Case matters: "OK" and "Ok" are read, but
// "ok" is rejected.
constexpr auto older_json_words_of(RawWebhookStatus) {
  return std::array{reflect::OlderWord("Ok", RawWebhookStatus::Ok),
                    reflect::OlderWord("Error", RawWebhookStatus::Error)};
}

// The ids and the status are required. The optional members may be missing or null, and unknown
// members are ignored.
struct RawWebhookPayload {
  std::string request_id, gateway_request_id;
  RawWebhookStatus status;
  std::optional<std::string> error;
  // Kept as JSON text until hydrate_webhook_contents parses it, so an unexpected shape in here
  // can't make the outer read fail.
  std::optional<json::Raw> payload;
  std::optional<std::string> payload_error;
};

inline Result<RawWebhookPayload, json::ReadError> parse_raw_webhook_payload(std::string_view body) {
  return json::read<RawWebhookPayload>(body);
}

// Each field is read on its own, so one that is missing or has an unexpected type leaves the
// others usable.
struct FalFile {
  std::optional<std::string> content_type, file_name;
  std::optional<uint64_t> file_size;
  std::optional<std::string> url;
  std::optional<uint64_t> height, width;  // only for images
  std::optional<double> duration;         // only for audio, in seconds
};

struct FalModelUrls {
  std::optional<FalFile> glb, base_model, pbr_model;
};

// The results of a job, under fal's own names.
struct ExtractedContents {
  // The members are filled from JSON keys of the same names. A new member also needs a line in
  // contents_of, or it stays empty.
  std::optional<FalFile> image, video, audio;
  std::optional<FalFile> model_glb, model_glb_pbr, model_mesh, model_obj;
  std::optional<FalModelUrls> model_urls;
  std::optional<std::vector<FalFile>> images, result_files;
  std::optional<FalFile> thumbnail, rendered_image, preprocessed_image;
};

// The order must match the words in words_of below, so a new value needs its word at the same
// position. Unknown also stands for each word that isn't listed.
enum class WebhookErrorType : uint8_t {
  FileTooLarge,
  InternalServerError,
  GenerationTimeout,
  DownstreamServiceError,
  DownstreamServiceUnavailable,
  ContentPolicyViolation,
  NoMediaGenerated,
  ImageTooSmall,
  ImageTooLarge,
  ImageLoadError,
  FileDownloadError,
  FaceDetectionError,
  InputValueError,
  ValueError,
  GreaterThan,
  GreaterThanEqual,
  LessThan,
  LessThanEqual,
  MultipleOf,
  SequenceTooShort,
  SequenceTooLong,
  OneOf,
  FeatureNotSupported,
  InvalidArchive,
  ArchiveFileCountBelowMinimum,
  ArchiveFileCountExceedsMaximum,
  InvalidApiKey,
  Unknown
};
constexpr auto words_of(WebhookErrorType) {
  return words("file_too_large", "internal_server_error", "generation_timeout", "downstream_service_error",
               "downstream_service_unavailable", "content_policy_violation", "no_media_generated", "image_too_small",
               "image_too_large", "image_load_error", "file_download_error", "face_detection_error",
               "input_value_error", "value_error", "greater_than", "greater_than_equal", "less_than", "less_than_equal",
               "multiple_of", "sequence_too_short", "sequence_too_long", "one_of", "feature_not_supported",
               "invalid_archive", "archive_file_count_below_minimum", "archive_file_count_exceeds_maximum",
               "invalid_api_key", "unknown");
}

struct WebhookSuccessData {
  std::optional<ExtractedContents> contents;  // absent if the payload contains no known key
};
// Both optional members are absent if the payload has no readable list of details, so a failed job
// may come without any reason.
struct ErrorData {
  std::optional<std::string> message;
  std::optional<WebhookErrorType> error_type;
  std::string unknown_error_type;  // fal's own word, if error_type is Unknown
  // Returns None, Some(ContentPolicyViolation) or Some(Unknown("fal's own word")).
  std::string error_type_debug() const;
};
// The job succeeded, but fal couldn't deliver its result.
struct PayloadError {
  std::string message;
};
using WebhookContents = std::variant<WebhookSuccessData, ErrorData, PayloadError>;

// Malformed JSON isn't reported as such: it gives absent contents if the status is Ok, and an
// empty ErrorData if it is Error. The message in ErrorData comes from the inner payload, not from
// the outer error member.
WebhookContents hydrate_webhook_contents(const RawWebhookPayload& payload);
