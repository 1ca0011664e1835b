#pragma once
#include "service/job/thumbnail_sweep_job/job/retry_backoff.h"
#include "service/job/thumbnail_sweep_job/job/thumbnail_timing.h"

struct FoundVideo {
  mysql_queries::VideoMediaFileWithoutThumbnail file;
  QueryTimes query;    // of the page that it came with
  std::string client;  // whose it is, by the address
};

enum class Previews : uint8_t {
  Made,
  TakeLong,  // and wait until the others have theirs
  None,      // a sound has nothing to show
};
enum class Attempt : uint8_t { First, Further };

// Gives nothing for a video that it has skipped. Called on several threads at once.
using ItemAction = std::function<std::optional<Result<Previews>>(const FoundVideo&, Attempt)>;

// The first of those with the least rank.
template <class Rank>
FoundVideo take_lowest_ranked(std::vector<FoundVideo>& videos, Rank rank) {
  auto least = std::ranges::min_element(videos, {}, rank);
  FoundVideo video = std::move(*least);
  videos.erase(least);
  return video;
}

// Records the outcome, and tells whether the previews are made.
bool try_video(const FoundVideo& video, Attempt attempt, RetryBackoff& backoff, const ItemAction& action);

struct PageOutcome {
  size_t made = 0;
  bool is_complete = true;
};
// Works on the videos that are new, so many at a time, and begins none after the deadline. Those of clients whose
// videos have taken long come last. Returns when all that it has begun have ended.
PageOutcome process_page(std::vector<FoundVideo> page, size_t concurrency, runtime::Deadline deadline,
                         RetryBackoff& backoff, const ItemAction& action);
