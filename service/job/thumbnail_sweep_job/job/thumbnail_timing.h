#pragma once
// How long a video has waited for its previews and how long each stage takes, as log lines of JSON to be charted.
#include "schema/database/mysql_queries/queries/media_files/thumbnails.h"

struct QueryTimes {
  runtime::Clock::time_point started_at, finished_at;
};

struct ThumbnailTiming {
  const mysql_queries::VideoMediaFileWithoutThumbnail& media_file;
  QueryTimes query;  // of the page that it came with
  runtime::Clock::time_point processing_started_at;

  // Ages are told by the database's clock, which this machine's need not agree with.
  void log_event(std::string_view event, runtime::Clock::time_point now) const;
  void log_stage(std::string_view stage, runtime::Clock::time_point started_at, bool success) const;
};

inline int64_t whole_milliseconds(std::chrono::nanoseconds duration) { return duration / std::chrono::milliseconds(1); }
