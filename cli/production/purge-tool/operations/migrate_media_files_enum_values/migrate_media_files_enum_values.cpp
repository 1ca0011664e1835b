/*
 * Supplies the count and update queries that give videos of unknown class the class "video", and
 * lets QueryPair run them.
 */
#include "cli/production/purge-tool/operations/migrate_media_files_enum_values/query_pair.h"
#include "cli/production/purge-tool/operations/operations.h"
#include "lib/log/log.h"

// Both conditions must stay the same for the estimate to hold. An updated row no longer matches,
// so repeated updates come to an end.
static constexpr QueryPair videos_of_unknown_class{
    .count_query = R"(
      select count(*) as record_count
      from media_files
      where media_class = "unknown" and media_type = "video")",
    .migrate_query = R"(
      update media_files
      set media_class = "video"
      where media_class = "unknown" and media_type = "video"
      limit 100000)",
};

Result<void> migrate_media_files_enum_values(const mysql::Pool& mysql) {
  log_info("migrate all media files enum values");
  return videos_of_unknown_class.run_migration(mysql);
}
