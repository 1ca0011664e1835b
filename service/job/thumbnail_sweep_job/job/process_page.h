#pragma once
#include "schema/database/mysql_queries/queries/media_files/thumbnails.h"
#include "service/job/thumbnail_sweep_job/job/retry_backoff.h"

// Gives nothing for a file that it has skipped. Called on several threads at once.
using ItemAction = std::function<std::optional<Result<void>>(const mysql_queries::VideoMediaFileWithoutThumbnail&)>;

// Works on the files that are due, so many at a time, and on those that have failed before last: they must not hold up
// new ones. Returns when all have ended, with the number that succeeded.
size_t process_page(std::vector<mysql_queries::VideoMediaFileWithoutThumbnail> page, size_t concurrency,
                    RetryBackoff& backoff, const ItemAction& action);
