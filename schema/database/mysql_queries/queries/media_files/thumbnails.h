#pragma once
// Videos that don't have thumbnails yet.
#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/queries/media_files/media_file_records.h"

namespace mysql_queries {

struct VideoMediaFileWithoutThumbnail {
  int64_t id;
  MediaFileToken token;
  DateTime created_at;
  int64_t database_read_at_micros;  // the database's time of the query, in microseconds since 1970
  std::optional<DateTime> maybe_generation_completed_at;
  MediaFileLocation location;
  std::string creator_ip_address;
};
// Returns videos with ids below the cursor that aren't deleted, newest first. Searches the files of the last
// `lookback_hours`. If no file at all was created in that time, searches those of the last three days.
Result<std::vector<VideoMediaFileWithoutThumbnail>, DatabaseError> list_video_media_files_without_thumbnails_for_job(
    Transactor db, int32_t lookback_hours, std::optional<int64_t> maybe_cursor_id, int64_t limit);

Result<void, DatabaseError> update_video_media_file_with_thumbnail(Transactor db, const MediaFileToken& file,
                                                                   uint8_t version);

}  // namespace mysql_queries
