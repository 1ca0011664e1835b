#pragma once
#include "schema/database/mysql_queries/queries/media_files/thumbnails.h"
#include "service/job/thumbnail_sweep_job/job/retry_backoff.h"

enum class Previews : uint8_t {
  Made,
  TakeLong,  // and wait until the others have theirs
  None,      // a sound has nothing to show
};
enum class Attempt : uint8_t { First, Further };

// Gives nothing for a file that it has skipped. Called on several threads at once.
using ItemAction =
    std::function<std::optional<Result<Previews>>(const mysql_queries::VideoMediaFileWithoutThumbnail&, Attempt)>;

// Works on the files that are due, so many at a time, and on those that have been tried before last: they must not hold
// up new ones, and are left for the next page once they have taken some time. Returns when all have ended, with the
// number that succeeded.
size_t process_page(std::vector<mysql_queries::VideoMediaFileWithoutThumbnail> page, size_t concurrency,
                    RetryBackoff& backoff, const ItemAction& action);
