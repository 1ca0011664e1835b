#pragma once
// Some models are paid by the length of their reference videos too. What an uploader said of a file isn't trusted for
// that: each film is measured when it is stored. Only one from before that is still fetched and measured, and only for
// an order that can be paid.
#include "lib/files/temporary_file.h"
#include "schema/database/mysql_queries/queries/media_files/film_lengths.h"
#include "service/web/lumora_web/http_server/common_responses/media_lookups.h"

inline constexpr size_t most_reference_videos = 10;  // that any model takes

// One for each token, repeated where it was.
using ReferenceVideos = std::vector<mysql_queries::FilmLength>;
Result<ReferenceVideos, CommonWebError> find_reference_videos(Transactor db, const MediaFileTokens& tokens);
// The same for an order, which sends what lies at these URLs: other bytes may have taken its place since.
Result<ReferenceVideos, CommonWebError> find_reference_videos(Transactor db, const MediaFileTokens& tokens,
                                                              const MediaFileUrls& urls);

bool all_are_measured(const ReferenceVideos& videos);
// Every second that has begun counts, and 30 for a video that can't be measured.
uint16_t billed_seconds(uint64_t millis);
uint16_t billed_seconds(const ReferenceVideos& videos, uint16_t unless_measured = 30);
// For who only asks for a price: of a video that is still to be measured, what its uploader or its header said.
uint16_t quoted_seconds(ReferenceVideos videos);

// Copies that are there as long as this record, so that an upload needn't fetch them again.
struct FetchedVideos {
  std::vector<TemporaryFile> files;
  std::map<std::string, std::filesystem::path> paths_by_url;
};
// Takes its time: hold no database connection meanwhile. Fetches 500 MB at most, and fails when there is more; the next
// order finds measured what this one has.
Result<FetchedVideos, CommonWebError> measure_missing(const mysql::Pool& mysql, const MediaFileUrls& urls,
                                                      ReferenceVideos& videos);
