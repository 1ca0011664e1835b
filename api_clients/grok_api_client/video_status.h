#pragma once
// Polls Grok for the state of a video.
#include "api_clients/grok_api_client/grok_api_client.h"

namespace grok {

struct VideoStatusVideo {
  std::optional<std::string> url;
  std::optional<uint32_t> duration;
  std::optional<bool> respect_moderation;
};

struct VideoPending {
  std::optional<uint8_t> progress;  // in percent
};
struct VideoDone {
  std::optional<uint64_t> cost_in_usd_ticks;
  std::optional<std::string> model;
  std::optional<VideoStatusVideo> video;
};
struct VideoFailed {
  std::optional<uint64_t> cost_in_usd_ticks;
  std::optional<std::string> code, message;
  std::string raw_body;
  bool moderated = false;
};
using VideoStatusOutcome = std::variant<VideoPending, VideoDone, VideoFailed>;

// An error response that mentions moderation is returned as a VideoFailed, whatever its HTTP status.
Result<VideoStatusOutcome, GrokError> video_status(const ProviderSettings& grok, std::string_view request_id,
                                                   std::chrono::milliseconds timeout);

}  // namespace grok
