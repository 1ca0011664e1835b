#pragma once
// Converts what the marks in a video reveal about its origin, for clients and for the database.
#include "lib/json/json.h"
#include "lib/video_info/video_info.h"
#include "schema/database/mysql_queries/queries/uploaded_videos/uploaded_videos.h"

// In the same order as the alternatives of VideoInfo.
enum class VideoProvenanceKind : uint8_t { Seedance, Veo, Sora, Dreamina, Kling, Unrecognized };
constexpr auto words_of(VideoProvenanceKind) {
  return words("seedance", "veo", "sora", "dreamina", "kling", "unrecognized");
}

struct Provenance {
  VideoProvenanceKind kind = VideoProvenanceKind::Unrecognized;
  std::optional<std::string> maybe_encoder;
  // Only the one that `kind` names is set. It contains the fields of the finding, with "maybe_" before the names of
  // optional ones.
  json::Raw maybe_seedance, maybe_veo, maybe_sora, maybe_dreamina, maybe_kling;
};
Provenance to_provenance(const std::optional<video_info::VideoInfo>& finding, std::optional<std::string> encoder);

// Sets the model family, the model type and the report.
void record_finding(const video_info::VideoInfo& finding, mysql_queries::UploadedVideo& video);
