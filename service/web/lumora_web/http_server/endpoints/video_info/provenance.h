#pragma once
// What the marks in a video tell of its maker: as clients get it, and as it is recorded.
#include "lib/json/json.h"
#include "lib/video_info/video_info.h"
#include "schema/database/mysql_queries/queries/uploaded_videos/uploaded_videos.h"

// In the order of the alternatives of VideoInfo.
enum class VideoProvenanceKind : uint8_t { Seedance, Veo, Sora, Dreamina, Kling, Unrecognized };
constexpr auto words_of(VideoProvenanceKind) {
  return words("seedance", "veo", "sora", "dreamina", "kling", "unrecognized");
}

struct Provenance {
  VideoProvenanceKind kind = VideoProvenanceKind::Unrecognized;
  std::optional<std::string> maybe_encoder;
  // The one that the kind names holds the fields of its finding, with "maybe_" before those that may be absent.
  json::Raw maybe_seedance, maybe_veo, maybe_sora, maybe_dreamina, maybe_kling;
};
Provenance to_provenance(const std::optional<video_info::VideoInfo>& finding, std::optional<std::string> encoder);

// Fills in the family, the type and the report.
void record_finding(const video_info::VideoInfo& finding, mysql_queries::UploadedVideo& video);
