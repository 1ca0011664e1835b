#pragma once
// Which files are in which folders. Any live file may be put into a folder, into several, too. Look the folder up with
// get_folder_for_owner first: nothing here asks whose it is.
#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/queries/media_files/media_file_records.h"

namespace mysql_queries {

// ---- lists, from the newest file to older ones; the next page holds only smaller ids than the cursor ----

struct FolderMediaFileRow {
  MediaFileListRow file;
  bool is_intermediate_system_file;
  DateTime added_to_folder_at;
};
Result<std::vector<FolderMediaFileRow>, DatabaseError> list_folder_media_files(Transactor db, const FolderToken& folder,
                                                                               std::optional<uint64_t> maybe_cursor,
                                                                               uint32_t limit);
// A user's own files that are in nobody's live folder.
Result<std::vector<MediaFileListRow>, DatabaseError> list_media_files_without_folder(
    Transactor db, const UserToken& user, std::optional<MediaFileClass> maybe_media_class,
    std::optional<uint64_t> maybe_cursor, uint32_t limit);

// ---- changes, which also renew the folder's previews ----

// Gives those of the files that exist. What was in the folder stays at its place.
Result<std::vector<MediaFileToken>, DatabaseError> add_folder_media_files(mysql::Transaction& transaction,
                                                                          const FolderToken& folder,
                                                                          const std::vector<MediaFileToken>& files);
// Gives the number of files that were in the folder.
Result<uint64_t, DatabaseError> remove_folder_media_files(mysql::Transaction& transaction, const FolderToken& folder,
                                                          const std::vector<MediaFileToken>& files);
// Takes the files out of one folder and puts them into another, also those that weren't in the first.
struct MovedMediaFiles {
  uint64_t removed_from_source_count;
  uint64_t added_to_destination_count;
  std::vector<MediaFileToken> accepted;  // those that exist
};
Result<MovedMediaFiles, DatabaseError> move_folder_media_files(mysql::Transaction& transaction,
                                                               const FolderToken& source,
                                                               const FolderToken& destination,
                                                               const std::vector<MediaFileToken>& files);

// Renews the previews of every folder that contains the file. Call this after deleting or restoring a file, because
// previews show only files that aren't deleted.
Result<void, DatabaseError> renew_folder_previews(mysql::Transaction& transaction, const MediaFileToken& file);

}  // namespace mysql_queries
