#pragma once
// How long films are by our own measure, which alone counts for what is paid. service/media_storage measures each film
// when it is stored.
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct FilmLength {
  MediaFileToken token;
  std::string public_bucket_directory_hash;  // of the bytes that were measured: others may take their place
  std::optional<uint64_t> maybe_measured_millis;
  std::optional<uint64_t> maybe_duration_millis;  // as its uploader or its header says
};
// Without those that there are no rows of.
Result<std::vector<FilmLength>, DatabaseError> batch_get_film_lengths(Transactor db,
                                                                      const std::vector<MediaFileToken>& tokens);

// For a film from before lengths were kept. Changes nothing when other bytes have taken its place.
Result<void, DatabaseError> store_film_length(Transactor db, const FilmLength& film);

}  // namespace mysql_queries
