#pragma once
// A client for Grok, which generates videos. This takes minutes, so ordering a video only returns the id of the
// request, with which video_status.h polls for the video.
#include "api_clients/api_call.h"
#include "api_clients/provider_settings.h"
#include "lib/reflect/type.h"

inline constexpr std::string_view grok_client_name = "Grok";
using GrokError = ApiFailureOf<grok_client_name>;  // `message` contains the reason for PromptModerated and BadRequest

namespace grok {

inline constexpr std::string_view grok_imagine_video = "grok-imagine-video",
                                  grok_imagine_video_1p5 = "grok-imagine-video-1.5";

enum class VideoAspectRatio : uint8_t {
  Square,
  Landscape16x9,
  Portrait9x16,
  Landscape4x3,
  Portrait3x4,
  Landscape3x2,
  Portrait2x3
};
constexpr auto words_of(VideoAspectRatio) { return words("1:1", "16:9", "9:16", "4:3", "3:4", "3:2", "2:3"); }

enum class VideoResolution : uint8_t { FourEightyP, SevenTwentyP, TenEightyP };
constexpr auto words_of(VideoResolution) { return words("480p", "720p", "1080p"); }

struct VideoImageRef {  // has either a URL or a file id
  reflect::OmitEmpty<std::string> url, file_id;
};

// The body of the request, in Grok's own format.
struct VideoGenerationRequest {
  std::string prompt;
  std::string model = std::string(grok_imagine_video);
  reflect::OmitEmpty<VideoImageRef> image;  // the first frame; can't be combined with reference images
  reflect::OmitEmpty<std::vector<VideoImageRef>> reference_images;
  reflect::OmitEmpty<VideoAspectRatio> aspect_ratio;
  reflect::OmitEmpty<uint32_t> duration;  // in seconds
  reflect::OmitEmpty<VideoResolution> resolution;
  reflect::OmitEmpty<std::string> user;
};

uint64_t calculate_cost_in_mills(const VideoGenerationRequest& request);  // in thousandths of a dollar

// Orders a video and returns the id of the request.
Result<std::string, GrokError> video_generation(const ProviderSettings& grok, const VideoGenerationRequest& request,
                                                std::chrono::milliseconds timeout = order_timeout);

}  // namespace grok

// Returns nullopt if the status is a success.
std::optional<GrokError> classify_grok_http_error(int status, const std::string& body);
bool body_indicates_moderation(std::string_view body);
