#pragma once
// Beeble edits videos. What it works on is uploaded first; the result comes later, to the webhook.
#include <filesystem>

#include "api_clients/api_failure.h"
#include "api_clients/provider_settings.h"
#include "lib/json/json.h"

inline constexpr std::string_view beeble_client_name = "Beeble";
using BeebleError = ApiFailureOf<beeble_client_name>;

struct CreateUploadUrlResponseBody {
  std::string id, upload_url;
  std::string beeble_uri;  // what a generation calls the file
};
Result<CreateUploadUrlResponseBody, BeebleError> upload_file_to_beeble(const ProviderSettings& beeble,
                                                                       const std::string& file_name,
                                                                       const std::filesystem::path& file,
                                                                       const std::string& content_type);

enum class BeebleGenerationType : uint8_t { Image, Video };
constexpr auto words_of(BeebleGenerationType) { return words("image", "video"); }
enum class BeebleAlphaMode : uint8_t { Auto, Fill, Custom, Select };
constexpr auto words_of(BeebleAlphaMode) { return words("auto", "fill", "custom", "select"); }

struct StartGenerationRequestBody {
  BeebleGenerationType generation_type;
  std::string source_uri;
  BeebleAlphaMode alpha_mode;
  reflect::OmitEmpty<std::string> prompt, reference_image_uri, alpha_uri;
  reflect::OmitEmpty<uint16_t> max_resolution;
  reflect::OmitEmpty<std::string> callback_url, idempotency_key;
};
struct BeebleOutput {
  std::optional<std::string> render, source, alpha;  // where these videos are
};
struct StartGenerationSuccess {
  std::string id, status;
  std::optional<uint8_t> progress;
  std::optional<std::string> generation_type, alpha_mode, error, created_at;
  std::optional<BeebleOutput> output;
};
Result<StartGenerationSuccess, BeebleError> start_generation(const ProviderSettings& beeble,
                                                             const StartGenerationRequestBody& request);

// Of the message of a VideoHasTooManyFrames; 0 for what it doesn't tell.
struct FrameCounts {
  uint64_t detected_frames = 0, max_frames = 0;
};
FrameCounts extract_frame_counts(std::string_view message);

// Only Beeble learns the address that it is to call, and with it the "secret" in its query. Empty unless that is at
// least 16 letters, digits, "-" and "_": no encoding changes those, so it is found wherever Beeble repeats it.
std::string beeble_webhook_secret(std::string_view address);

enum class BeebleWebhookStatus : uint8_t { Completed, Failed, Unknown };
constexpr auto words_of(BeebleWebhookStatus) { return words("completed", "failed", "unknown"); }

struct BeebleWebhookPayload {
  std::string id;
  BeebleWebhookStatus status;
  std::optional<BeebleOutput> output;
  std::optional<std::string> error;
};
Result<BeebleWebhookPayload, json::ReadError> parse_beeble_webhook(std::string_view body);
