#pragma once
#include "schema/database/mysql_queries/queries/media_files/media_file_records.h"
#include "service/web/lumora_web/http_server/common_responses/media_links.h"

// Returns the links to a file, for responses that contain nothing else about it.
inline MediaLinks media_links_of(const MediaHost& host, const mysql_queries::MediaFileLocation& location,
                                 DateTime created_at) {
  return MediaLinks::from_rooted_path(host, location.bucket_path().full_object_path(),
                                      {created_at, location.maybe_thumbnail_version});
}
