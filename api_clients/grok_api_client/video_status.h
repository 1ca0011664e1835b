#pragma once
// How far Grok has come with a video.
#include "api_clients/grok_api_client/grok_api_client.h"

namespace grok {

struct VideoStatusVideo {
  std::optional<std::string> url;
  std::optional<uint32_t> duration;
  std::optional<bool> respect_moderation;
};

struct VideoPending {
  std::optional<uint8_t> progress;  // per cent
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

// An error answer that speaks of moderation is a failed video, whatever its status.
Result<VideoStatusOutcome, GrokError> video_status(const ProviderSettings& grok, std::string_view request_id,
                                                   std::chrono::milliseconds timeout);

}  // namespace grok
