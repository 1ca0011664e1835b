#include "schema/database/mysql_queries/in_list.h"
#include "schema/database/mysql_queries/queries/folders/folders.h"
#include "schema/database/mysql_queries/queries/users/user/lock_user.h"

namespace mysql_queries {

static constexpr size_t most_ancestors = 64;

// Returns at most `most_ancestors` folders, the nearest first.
static Result<std::vector<FolderToken>, DatabaseError> list_ancestor_folder_tokens(Transactor db,
                                                                                   const FolderToken& folder,
                                                                                   const UserToken& owner) {
  return db.fetch_all<FolderToken>(R"(
      WITH RECURSIVE ancestor_chain (token, parent_token, depth) AS (
        SELECT token, maybe_parent_folder_token, 0
        FROM folders
        WHERE token = ? AND owner_user_token = ? AND maybe_deleted_at IS NULL
        UNION ALL
        SELECT f.token, f.maybe_parent_folder_token, chain.depth + 1
        FROM folders AS f
        JOIN ancestor_chain AS chain ON f.token = chain.parent_token
        WHERE f.owner_user_token = ? AND f.maybe_deleted_at IS NULL AND chain.depth < ?
      )
      SELECT token FROM ancestor_chain WHERE depth > 0 ORDER BY depth)",
                                   folder, owner, owner, most_ancestors);
}

Result<std::optional<std::vector<FolderToken>>, DatabaseError> add_subfolders(mysql::Transaction& transaction,
                                                                              const FolderToken& parent,
                                                                              const UserToken& owner,
                                                                              const std::vector<FolderToken>& folders) {
  Transactor db(transaction);
  // Lets only one such change of a user's folders run at a time. Otherwise two could put two folders into each other.
  TRY(lock_user(transaction, owner));
  auto stored_parent = TRY(get_folder_for_owner(db, parent, owner));
  if (!stored_parent) return std::nullopt;
  auto ancestors = TRY(list_ancestor_folder_tokens(db, parent, owner));
  // There may be further ancestors, and one of them could be in `folders`.
  if (ancestors.size() == most_ancestors) return std::vector<FolderToken>();

  auto accepted = TRY(fetch_in<FolderToken>(
      db, "SELECT token FROM folders WHERE owner_user_token = ? AND maybe_deleted_at IS NULL AND token IN ({})",
      {owner}, folders));
  // Compare only tokens as they are stored. A token from a request may end in blanks, which the database ignores.
  std::erase_if(accepted, [&](const FolderToken& folder) {
    return folder == stored_parent->token || std::ranges::find(ancestors, folder) != ancestors.end();
  });
  sort_like(folders, accepted);
  // The index makes this lock the folders in the order of their tokens, like all other changes. Otherwise, it could
  // deadlock with the deletion of a file, which locks all folders that contain the file.
  TRY(execute_in(db, "UPDATE folders FORCE INDEX (token) SET maybe_parent_folder_token = ? WHERE token IN ({})",
                 {stored_parent->token}, accepted));
  return accepted;
}

Result<uint64_t, DatabaseError> bulk_clear_parent_folder(Transactor db, const FolderToken& parent,
                                                         const UserToken& owner,
                                                         const std::vector<FolderToken>& folders) {
  // The index is forced for the same reason as above.
  return execute_in(db, R"(
      UPDATE folders FORCE INDEX (token)
      SET maybe_parent_folder_token = NULL
      WHERE maybe_parent_folder_token = ? AND owner_user_token = ? AND maybe_deleted_at IS NULL AND token IN ({}))",
                    {parent, owner}, folders);
}

}  // namespace mysql_queries
