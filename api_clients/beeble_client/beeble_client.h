#pragma once
// A client for Beeble, which edits videos. The input is uploaded first. Beeble reports the result to the webhook.
#include <filesystem>

#include "api_clients/api_call.h"
#include "api_clients/provider_settings.h"
#include "lib/json/json.h"

inline constexpr std::string_view beeble_client_name = "Beeble";
using BeebleError = ApiFailureOf<beeble_client_name>;

struct CreateUploadUrlResponseBody {
  std::string id, upload_url;
  std::string beeble_uri;  // refers to the file in a StartGenerationRequestBody
};
// The upload may take any time, but it fails if it makes no progress for as long as `timeout`.
Result<CreateUploadUrlResponseBody, BeebleError> upload_file_to_beeble(
    const ProviderSettings& beeble, const std::string& file_name, const std::filesystem::path& file,
    const std::string& content_type, std::chrono::milliseconds timeout = order_timeout);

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
  std::optional<std::string> render, source, alpha;  // URLs
};
struct StartGenerationSuccess {
  std::string id, status;
  std::optional<uint8_t> progress;
  std::optional<std::string> generation_type, alpha_mode, error, created_at;
  std::optional<BeebleOutput> output;
};
Result<StartGenerationSuccess, BeebleError> start_generation(const ProviderSettings& beeble,
                                                             const StartGenerationRequestBody& request,
                                                             std::chrono::milliseconds timeout = order_timeout);

// The numbers in the message of a VideoHasTooManyFrames, or 0 if they are missing.
struct FrameCounts {
  uint64_t detected_frames = 0, max_frames = 0;
};
FrameCounts extract_frame_counts(std::string_view message);

// Returns the "secret" in the query of a webhook address. Only Beeble gets to know this address, so the secret proves
// that a webhook comes from Beeble. Returns an empty string unless the secret consists of at least 16 letters, digits,
// "-" and "_". No encoding changes these characters, so the secret can be found and removed wherever Beeble repeats it.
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
