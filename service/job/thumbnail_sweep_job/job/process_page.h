#pragma once
#include "service/job/thumbnail_sweep_job/job/retry_backoff.h"
#include "service/job/thumbnail_sweep_job/job/thumbnail_timing.h"

struct FoundVideo {
  mysql_queries::VideoMediaFileWithoutThumbnail file;
  QueryTimes query;    // of the query that returned this video
  std::string client;  // identifies the creator by IP address
};

enum class Previews : uint8_t {
  Made,
  TakeLong,  // postponed until the other videos are done
  None,      // the file contains only sound
};
enum class Attempt : uint8_t { First, Further };

// Returns nullopt if it skipped the video. Called by several threads at once.
using ItemAction = std::function<std::optional<Result<Previews>>(const FoundVideo&, Attempt)>;

// Removes the first video with the lowest rank from the list, and returns it.
template <class Rank>
FoundVideo take_lowest_ranked(std::vector<FoundVideo>& videos, Rank rank) {
  auto least = std::ranges::min_element(videos, {}, rank);
  FoundVideo video = std::move(*least);
  videos.erase(least);
  return video;
}

// Processes a video and records the outcome. Returns true if its previews were generated.
bool try_video(const FoundVideo& video, Attempt attempt, RetryBackoff& backoff, const ItemAction& action);

struct PageOutcome {
  size_t made = 0;
  bool is_complete = true;
};
// Processes the new videos of a page, up to `concurrency` at a time. Starts none after the deadline, and returns when
// all that were started are done. Clients come last while a slow video of theirs isn't done yet.
PageOutcome process_page(std::vector<FoundVideo> page, size_t concurrency, runtime::Deadline deadline,
                         RetryBackoff& backoff, const ItemAction& action);
