/*
 * Lists videos that still lack a thumbnail, and records the version once one exists. The list
 * takes two queries: the first turns a time window into a lowest id, the second reads ids from
 * there up to the cursor. Setting a version, even 0, takes a video off later lists, because they
 * select only rows where it is NULL.
 */
#include "schema/database/mysql_queries/queries/media_files/thumbnails.h"

namespace mysql_queries {

Result<std::vector<VideoMediaFileWithoutThumbnail>, DatabaseError> list_video_media_files_without_thumbnails_for_job(
    Transactor db, int32_t lookback_hours, std::optional<int64_t> maybe_cursor_id, int64_t limit) {
  constexpr int32_t quiet_hours = 72;
  // This must be a separate query. With a subquery, the database would not stop at this id, but read on through all
  // videos that were ever stored.
  std::optional<uint64_t> lowest_id;
  // With a lookback of 24, this tries 24 hours and then 72. With 100, both values are 100. The
  // second query runs only if the first found nothing. MIN gives one row even when no file
  // matches, with NULL in it, hence the optional inside fetch_one. Files of every class count
  // here, so one recent image is enough to prevent the wider search.
  for (int32_t hours : {lookback_hours, std::max(lookback_hours, quiet_hours)})
    if (!lowest_id)
      lowest_id = TRY(db.fetch_one<std::optional<uint64_t>>(
          "SELECT MIN(id) FROM media_files WHERE created_at >= NOW() - INTERVAL ? HOUR", hours));
  if (!lowest_id) return {};
  // Without a cursor, INT64_MAX stands in as the upper bound. To get the next page, pass the id of
  // the last video returned, since the bound is exclusive and ids descend. The LEFT JOIN keeps
  // videos that have no job; their completion time is NULL.
  return db.fetch_all<VideoMediaFileWithoutThumbnail>(R"(
      SELECT
        media.id,
        media.token,
        media.created_at,
        TIMESTAMPDIFF(MICROSECOND, '1970-01-01', NOW(6)) AS database_read_at_micros,
        jobs.successfully_completed_at AS maybe_generation_completed_at,
        media.maybe_thumbnail_version,
        media.public_bucket_directory_hash,
        media.maybe_public_bucket_prefix,
        media.maybe_public_bucket_extension,
        media.creator_ip_address
      FROM media_files AS media
      LEFT JOIN generic_inference_jobs AS jobs ON jobs.token = media.maybe_source_job_token
      WHERE media.id >= ?
        AND media.id < ?
        AND media.media_class = 'video'
        AND media.maybe_thumbnail_version IS NULL
        AND media.user_deleted_at IS NULL
        AND media.mod_deleted_at IS NULL
      ORDER BY media.id DESC
      LIMIT ?)",
                                                      *lowest_id, maybe_cursor_id.value_or(INT64_MAX), limit);
}

Result<void, DatabaseError> update_video_media_file_with_thumbnail(Transactor db, const MediaFileToken& file,
                                                                   uint8_t version) {
  TRY(db.execute("UPDATE media_files SET maybe_thumbnail_version = ? WHERE token = ? LIMIT 1", version, file));
  return {};
}

}  // namespace mysql_queries
