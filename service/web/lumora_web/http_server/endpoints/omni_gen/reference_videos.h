#pragma once
// Some models also charge for the length of their reference videos. What an uploader says about a file isn't trusted
// for that, so each video is measured when it is stored. Older files, and videos for which that failed, have no length
// yet. They are fetched and measured for each order that uses them, until that succeeds, but only if the order can be
// paid.
#include "lib/files/temporary_file.h"
#include "schema/database/mysql_queries/queries/media_files/film_lengths.h"
#include "service/web/lumora_web/http_server/common_responses/media_lookups.h"

inline constexpr size_t most_reference_videos = 10;  // the most that any model accepts

// One entry per token. A repeated token has an entry for each repetition, and all of them are billed.
using ReferenceVideos = std::vector<mysql_queries::FilmLength>;
Result<ReferenceVideos, CommonWebError> find_reference_videos(Transactor db, const MediaFileTokens& tokens);
// The same for an order, which uses the files at these URLs. A stored length is ignored if the file has been replaced
// since, because the URL still leads to the old one.
Result<ReferenceVideos, CommonWebError> find_reference_videos(Transactor db, const MediaFileTokens& tokens,
                                                              const MediaFileUrls& urls);

bool all_are_measured(const ReferenceVideos& videos);
// Return the seconds to charge for. The length of each video is rounded up to whole seconds. A video without a measured
// length counts as `unless_measured`.
uint16_t billed_seconds(uint64_t millis);
uint16_t billed_seconds(const ReferenceVideos& videos, uint16_t unless_measured = 30);
// Returns the same for a quote. If a video hasn't been measured yet, uses the length that its uploader or its header
// states.
uint16_t quoted_seconds(ReferenceVideos videos);

// Copies of the fetched videos, so that they need not be fetched again for an upload. They are deleted with this
// record.
struct FetchedVideos {
  std::vector<TemporaryFile> files;
  std::map<std::string, std::filesystem::path> paths_by_url;
};
// Fetches and measures the videos without a measured length. This takes a while, so hold no database connection
// meanwhile. Fetches at most 500 MB, and fails if there is more. The lengths are stored, so the next order doesn't have
// to measure these videos again.
Result<FetchedVideos, CommonWebError> measure_missing(const mysql::Pool& mysql, const MediaFileUrls& urls,
                                                      ReferenceVideos& videos);
