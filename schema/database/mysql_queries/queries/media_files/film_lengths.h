#pragma once
// The lengths of videos as we have measured them. Only these count for billing. service/media_storage measures each
// video when it stores it.
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct FilmLength {
  MediaFileToken token;
  std::string public_bucket_directory_hash;  // identifies the measured contents, which may be replaced later
  std::optional<uint64_t> maybe_measured_millis;
  std::optional<uint64_t> maybe_duration_millis;  // according to the uploader or the file's header
};
// Skips files that don't exist.
Result<std::vector<FilmLength>, DatabaseError> batch_get_film_lengths(Transactor db,
                                                                      const std::vector<MediaFileToken>& tokens);

// Stores the length of a video that has no measured length yet. Does nothing if the file's contents have been replaced
// since.
Result<void, DatabaseError> store_film_length(Transactor db, const FilmLength& film);

}  // namespace mysql_queries
