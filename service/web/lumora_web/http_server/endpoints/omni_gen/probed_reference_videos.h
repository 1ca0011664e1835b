#pragma once
// Some models are paid by the length of their reference videos too. What an uploader said of a file isn't trusted for
// that: a video that we haven't measured when it was stored is fetched and measured.
#include "lib/files/temporary_file.h"
#include "service/web/lumora_web/http_server/common_responses/media_lookups.h"

inline constexpr size_t most_reference_videos = 10;  // that any model takes

struct ReferenceVideoSource {
  MediaFileToken token;
  std::string url;
  uint64_t size = 0;
  std::optional<uint64_t> maybe_measured_millis = {};
};
// One for each token, repeated where it was.
Result<std::vector<ReferenceVideoSource>, CommonWebError> fetch_reference_video_sources(
    Transactor db, const MediaHost& host, const MediaFileTokens& tokens,
    const std::optional<std::string>& cdn_override);

struct ProbedReferenceVideos {
  std::vector<std::optional<uint64_t>> durations_millis;  // of each source; none where it couldn't be measured
  uint16_t billed_seconds_total = 0;                      // such a one counts as 30 seconds
  // Those that were fetched, so that an upload needn't do it again. They are there as long as this record.
  std::vector<TemporaryFile> temp_files;
  std::unordered_map<std::string, std::filesystem::path> local_paths_by_url;
};
// Takes its time: hold no database connection meanwhile.
ProbedReferenceVideos download_and_probe_reference_videos(const std::vector<ReferenceVideoSource>& sources,
                                                          size_t files_to_keep);

// Every second that has begun counts.
uint16_t billed_seconds(uint64_t millis);
