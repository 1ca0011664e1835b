#include "schema/database/mysql_queries/queries/media_files/film_extents.h"

#include "schema/database/mysql_queries/in_list.h"

namespace mysql_queries {

// Nobody but our own worker tells a frame size; else only what we have measured has one.
Result<std::vector<FilmExtent>, DatabaseError> batch_get_film_extents(Transactor db,
                                                                      const std::vector<MediaFileToken>& tokens) {
  return fetch_in<FilmExtent>(db, R"(
      SELECT
        m.token,
        m.file_size_bytes,
        IF(m.maybe_frame_width IS NULL OR jobs.id IS NOT NULL, NULL, m.maybe_duration_millis) AS maybe_measured_millis
      FROM media_files AS m
      LEFT OUTER JOIN generic_inference_jobs AS jobs
        ON jobs.token = m.maybe_source_job_token
        AND jobs.job_type IN ('zentile_minimax_h3_turbo', 'zentile_minimax_h3_ultra')
      WHERE m.token IN ({}))",
                              {}, tokens);
}

}  // namespace mysql_queries
