/*
 * Reads and stores measured video lengths, using the directory hash from the read to tie a
 * measurement to the contents it was made from.
 */
#include "schema/database/mysql_queries/queries/media_files/film_lengths.h"

#include "schema/database/mysql_queries/in_list.h"

namespace mysql_queries {

Result<std::vector<FilmLength>, DatabaseError> batch_get_film_lengths(Transactor db,
                                                                      const std::vector<MediaFileToken>& tokens) {
  return fetch_in<FilmLength>(db, R"(
      SELECT token, public_bucket_directory_hash, maybe_measured_millis, maybe_duration_millis
      FROM media_files
      WHERE token IN ({}))",
                              {}, tokens);
}

Result<void, DatabaseError> store_film_length(Transactor db, const FilmLength& film) {
  // Assigning updated_at to itself keeps MySQL from setting it automatically, so a measurement
  // doesn't look like an edit. The hash no longer matches once the contents are replaced.
  TRY(db.execute(R"(
      UPDATE media_files
      SET maybe_measured_millis = ?, updated_at = updated_at
      WHERE token = ? AND public_bucket_directory_hash = ?)",
                 film.maybe_measured_millis, film.token, film.public_bucket_directory_hash));
  return {};
}

}  // namespace mysql_queries
