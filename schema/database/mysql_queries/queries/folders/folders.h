#pragma once
// A user's folders, which may lie in each other. Deleting one leaves its subfolders where they are: they are then
// orphaned. Deleted folders are hidden, and what somebody else owns can't be found or changed.
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct FolderRow {
  uint64_t id;
  FolderToken token;
  std::string name;
  UserToken owner_user_token;
  std::optional<FolderToken> maybe_parent_folder_token;
  std::optional<MediaFileToken> maybe_last_media_file_token_1;  // what was added last, for previews
  std::optional<MediaFileToken> maybe_last_media_file_token_2;
  std::optional<MediaFileToken> maybe_last_media_file_token_3;
  std::optional<MediaFileToken> maybe_last_media_file_token_4;
  std::optional<MediaFileToken> maybe_cover_image_custom_media_token;
  std::optional<std::string> maybe_color_code;
  bool has_star;
  DateTime created_at;
  DateTime updated_at;
  bool is_orphaned;  // its parent is gone
};

struct NewFolder {
  std::string name;
  UserToken owner_user_token;
  std::optional<FolderToken> maybe_parent_folder_token;  // a live one of the same owner
  std::optional<std::string> maybe_color_code;
};
Result<FolderToken, DatabaseError> insert_folder(Transactor db, const NewFolder& folder);

Result<std::optional<FolderRow>, DatabaseError> get_folder_for_owner(Transactor db, const FolderToken& folder,
                                                                     const UserToken& owner);
// All of them, or those in one folder. Newest first; the next page holds only smaller ids than the cursor.
Result<std::vector<FolderRow>, DatabaseError> list_folders_for_user(Transactor db, const UserToken& owner,
                                                                    std::optional<uint64_t> maybe_cursor,
                                                                    uint32_t limit);
Result<std::vector<FolderRow>, DatabaseError> list_subfolders(Transactor db, const FolderToken& parent,
                                                              const UserToken& owner,
                                                              std::optional<uint64_t> maybe_cursor, uint32_t limit);

// Each does nothing when there is no such folder.
Result<void, DatabaseError> update_folder_name(Transactor db, const FolderToken& folder, const UserToken& owner,
                                               std::string_view name);
Result<void, DatabaseError> update_folder_has_star(Transactor db, const FolderToken& folder, const UserToken& owner,
                                                   bool has_star);
Result<void, DatabaseError> update_folder_color_code(Transactor db, const FolderToken& folder, const UserToken& owner,
                                                     const std::optional<std::string>& maybe_color_code);
Result<void, DatabaseError> update_folder_cover_image(Transactor db, const FolderToken& folder, const UserToken& owner,
                                                      const std::optional<MediaFileToken>& maybe_cover_image);
Result<void, DatabaseError> soft_delete_folder(Transactor db, const FolderToken& folder, const UserToken& owner);

// Moves folders into another. Leaves out what the owner doesn't have and what would put a folder into itself; gives the
// others, or none when there is no such parent.
Result<std::optional<std::vector<FolderToken>>, DatabaseError> add_subfolders(mysql::Transaction& transaction,
                                                                              const FolderToken& parent,
                                                                              const UserToken& owner,
                                                                              const std::vector<FolderToken>& folders);
// Takes those of the folders that are in the parent out of it. Gives their number.
Result<uint64_t, DatabaseError> bulk_clear_parent_folder(Transactor db, const FolderToken& parent,
                                                         const UserToken& owner,
                                                         const std::vector<FolderToken>& folders);

}  // namespace mysql_queries
