/*
 * Reads a user's undeleted folders, either one by token or a page at a time. The queries share
 * select_where, and the two lists append next_page to it. Values must be bound in the order of the
 * question marks: the condition's own value, the owner, the cursor, the limit.
 */
#include "schema/database/mysql_queries/pages.h"
#include "schema/database/mysql_queries/queries/folders/folders.h"

namespace mysql_queries {

// The condition becomes part of the SQL text, so its values belong in question marks. A folder is
// orphaned if it names a parent whose row is missing or deleted. The LEFT JOIN keeps it in the
// result in both cases.
static std::string select_where(std::string_view condition) {
  return fmt::format(R"(
      SELECT
        f.*,
        f.maybe_parent_folder_token IS NOT NULL AND (p.token IS NULL OR p.maybe_deleted_at IS NOT NULL) AS is_orphaned
      FROM folders AS f
      LEFT JOIN folders AS p ON p.token = f.maybe_parent_folder_token
      WHERE {}
        AND f.owner_user_token = ?
        AND f.maybe_deleted_at IS NULL)",
                     condition);
}

Result<std::optional<FolderRow>, DatabaseError> get_folder_for_owner(Transactor db, const FolderToken& folder,
                                                                     const UserToken& owner) {
  return db.fetch_optional<FolderRow>(select_where("f.token = ?"), folder, owner);
}

// Continues the WHERE clause, hence the leading AND. The comparison is strict: of the ids 50, 49,
// 47 and 40, cursor 50 and limit 2 yield 49 and 47.
static constexpr std::string_view next_page = " AND f.id < ? ORDER BY f.id DESC LIMIT ?";

Result<std::vector<FolderRow>, DatabaseError> list_folders_for_user(Transactor db, const UserToken& owner,
                                                                    std::optional<uint64_t> maybe_cursor,
                                                                    uint32_t limit) {
  return db.fetch_all<FolderRow>(fmt::format("{}{}", select_where("TRUE"), next_page), owner,
                                 cursor_or_newest(maybe_cursor), limit);
}

Result<std::vector<FolderRow>, DatabaseError> list_subfolders(Transactor db, const FolderToken& parent,
                                                              const UserToken& owner,
                                                              std::optional<uint64_t> maybe_cursor, uint32_t limit) {
  return db.fetch_all<FolderRow>(fmt::format("{}{}", select_where("f.maybe_parent_folder_token = ?"), next_page),
                                 parent, owner, cursor_or_newest(maybe_cursor), limit);
}

}  // namespace mysql_queries
