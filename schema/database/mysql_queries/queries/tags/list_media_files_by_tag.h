#pragma once
// Lists a user's own files by tag, newest first. For the next page, pass the id of the last file as the cursor. Deleted
// and intermediate files are left out.
#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/queries/media_files/media_file_records.h"

namespace mysql_queries {

Result<std::vector<MediaFileListRow>, DatabaseError> list_media_files_with_tag_for_user(
    Transactor db, const TagToken& tag, const UserToken& user, std::optional<uint64_t> maybe_cursor, uint32_t limit);
Result<std::vector<MediaFileListRow>, DatabaseError> list_tagged_media_files_for_user(
    Transactor db, const UserToken& user, std::optional<uint64_t> maybe_cursor, uint32_t limit);
Result<std::vector<MediaFileListRow>, DatabaseError> list_untagged_media_files_for_user(
    Transactor db, const UserToken& user, std::optional<uint64_t> maybe_cursor, uint32_t limit);

}  // namespace mysql_queries
