#pragma once
// The folders of users. A folder can contain other folders. Deleting a folder doesn't delete its subfolders: they
// become orphaned. Deleted folders, and those of other users, are neither returned nor changed.
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct FolderRow {
  uint64_t id;
  FolderToken token;
  std::string name;
  UserToken owner_user_token;
  std::optional<FolderToken> maybe_parent_folder_token;
  std::optional<MediaFileToken> maybe_last_media_file_token_1;  // the files that were added last, as previews
  std::optional<MediaFileToken> maybe_last_media_file_token_2;
  std::optional<MediaFileToken> maybe_last_media_file_token_3;
  std::optional<MediaFileToken> maybe_last_media_file_token_4;
  std::optional<MediaFileToken> maybe_cover_image_custom_media_token;
  std::optional<std::string> maybe_color_code;
  bool has_star;
  DateTime created_at;
  DateTime updated_at;
  bool is_orphaned;  // its parent was deleted
};

struct NewFolder {
  std::string name;
  UserToken owner_user_token;
  std::optional<FolderToken> maybe_parent_folder_token;  // must belong to the same owner and not be deleted
  std::optional<std::string> maybe_color_code;
};
Result<FolderToken, DatabaseError> insert_folder(Transactor db, const NewFolder& folder);

Result<std::optional<FolderRow>, DatabaseError> get_folder_for_owner(Transactor db, const FolderToken& folder,
                                                                     const UserToken& owner);
// Both lists begin with the newest folder. For the next page, pass the id of the last folder as the cursor.
Result<std::vector<FolderRow>, DatabaseError> list_folders_for_user(Transactor db, const UserToken& owner,
                                                                    std::optional<uint64_t> maybe_cursor,
                                                                    uint32_t limit);
Result<std::vector<FolderRow>, DatabaseError> list_subfolders(Transactor db, const FolderToken& parent,
                                                              const UserToken& owner,
                                                              std::optional<uint64_t> maybe_cursor, uint32_t limit);

// These functions do nothing if the folder doesn't exist.
Result<void, DatabaseError> update_folder_name(Transactor db, const FolderToken& folder, const UserToken& owner,
                                               std::string_view name);
Result<void, DatabaseError> update_folder_has_star(Transactor db, const FolderToken& folder, const UserToken& owner,
                                                   bool has_star);
Result<void, DatabaseError> update_folder_color_code(Transactor db, const FolderToken& folder, const UserToken& owner,
                                                     const std::optional<std::string>& maybe_color_code);
Result<void, DatabaseError> update_folder_cover_image(Transactor db, const FolderToken& folder, const UserToken& owner,
                                                      const std::optional<MediaFileToken>& maybe_cover_image);
Result<void, DatabaseError> soft_delete_folder(Transactor db, const FolderToken& folder, const UserToken& owner);

// Moves folders into `parent`. Skips folders that the owner doesn't have, and those that would end up inside
// themselves. Returns the folders that were moved, or nullopt if `parent` doesn't exist. Moves none if `parent` has 64
// or more ancestors.
Result<std::optional<std::vector<FolderToken>>, DatabaseError> add_subfolders(mysql::Transaction& transaction,
                                                                              const FolderToken& parent,
                                                                              const UserToken& owner,
                                                                              const std::vector<FolderToken>& folders);
// Moves those of the folders that are in `parent` to the top level, and returns their number.
Result<uint64_t, DatabaseError> bulk_clear_parent_folder(Transactor db, const FolderToken& parent,
                                                         const UserToken& owner,
                                                         const std::vector<FolderToken>& folders);

}  // namespace mysql_queries
