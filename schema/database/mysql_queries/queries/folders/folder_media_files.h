#pragma once
// The media files in folders. A folder can contain files of any user, and a file can be in any number of folders. These
// functions don't check who owns a folder, so look it up with get_folder_for_owner first.
#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/queries/media_files/media_file_records.h"

namespace mysql_queries {

// ---- lists, newest file first; for the next page, pass the id of the last file as the cursor ----

struct FolderMediaFileRow {
  MediaFileListRow file;
  bool is_intermediate_system_file;
  DateTime added_to_folder_at;
};
Result<std::vector<FolderMediaFileRow>, DatabaseError> list_folder_media_files(Transactor db, const FolderToken& folder,
                                                                               std::optional<uint64_t> maybe_cursor,
                                                                               uint32_t limit);
// Returns the user's own files that aren't in any of the user's own folders. Deleted folders don't count. Intermediate
// system files are left out.
Result<std::vector<MediaFileListRow>, DatabaseError> list_media_files_without_folder(
    Transactor db, const UserToken& user, std::optional<MediaFileClass> maybe_media_class,
    std::optional<uint64_t> maybe_cursor, uint32_t limit);

// ---- changes, which also update the folder's previews ----

// Returns those of the files that exist and aren't deleted. Files that were in the folder already keep their position
// among the previews.
Result<std::vector<MediaFileToken>, DatabaseError> add_folder_media_files(mysql::Transaction& transaction,
                                                                          const FolderToken& folder,
                                                                          const std::vector<MediaFileToken>& files);
// Returns how many of the files were in the folder.
Result<uint64_t, DatabaseError> remove_folder_media_files(mysql::Transaction& transaction, const FolderToken& folder,
                                                          const std::vector<MediaFileToken>& files);
struct MovedMediaFiles {
  uint64_t removed_from_source_count;
  uint64_t added_to_destination_count;
  std::vector<MediaFileToken> accepted;  // those of the files that exist and aren't deleted
};
// Removes the files from `source` and adds them to `destination`, including those that weren't in `source`.
Result<MovedMediaFiles, DatabaseError> move_folder_media_files(mysql::Transaction& transaction,
                                                               const FolderToken& source,
                                                               const FolderToken& destination,
                                                               const std::vector<MediaFileToken>& files);

// Updates the previews of every folder that contains the file. Call this after deleting or restoring a file, because
// previews show only files that aren't deleted.
Result<void, DatabaseError> renew_folder_previews(mysql::Transaction& transaction, const MediaFileToken& file);

}  // namespace mysql_queries
