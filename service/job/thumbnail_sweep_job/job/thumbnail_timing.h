#pragma once
// Logs how long a video has waited for its previews, and how long each stage takes. The log lines contain JSON from
// which charts can be drawn.
#include "schema/database/mysql_queries/queries/media_files/thumbnails.h"

struct QueryTimes {
  runtime::Clock::time_point started_at, finished_at;
};

struct ThumbnailTiming {
  const mysql_queries::VideoMediaFileWithoutThumbnail& media_file;
  QueryTimes query;  // of the query that returned this video
  runtime::Clock::time_point processing_started_at;

  // Ages are based on the database's clock, which may differ from this machine's clock.
  void log_event(std::string_view event, runtime::Clock::time_point now) const;
  void log_stage(std::string_view stage, runtime::Clock::time_point started_at, bool success) const;
};

inline int64_t whole_milliseconds(std::chrono::nanoseconds duration) { return duration / std::chrono::milliseconds(1); }
