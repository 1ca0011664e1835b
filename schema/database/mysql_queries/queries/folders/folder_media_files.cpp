#include "schema/database/mysql_queries/queries/folders/folder_media_files.h"

#include "schema/database/mysql_queries/in_list.h"
#include "schema/database/mysql_queries/insert_rows.h"
#include "schema/database/mysql_queries/queries/media_files/select_media_files.h"

namespace mysql_queries {

// ---- lists ----

Result<std::vector<FolderMediaFileRow>, DatabaseError> list_folder_media_files(Transactor db, const FolderToken& folder,
                                                                               std::optional<uint64_t> maybe_cursor,
                                                                               uint32_t limit) {
  Conditions conditions;
  conditions.add("link.folder_token = ?", folder);
  return fetch_page<FolderMediaFileRow>(db, media_files,
                                        {.joins = "JOIN folder_media_files AS link ON link.media_file_token = m.token",
                                         .columns = ", link.created_at AS added_to_folder_at"},
                                        std::move(conditions), KeysetPage{limit, maybe_cursor});
}

Result<std::vector<MediaFileListRow>, DatabaseError> list_media_files_without_folder(
    Transactor db, const UserToken& user, std::optional<MediaFileClass> maybe_media_class,
    std::optional<uint64_t> maybe_cursor, uint32_t limit) {
  Conditions conditions;
  conditions.add("m.maybe_creator_user_token = ?", user);
  conditions.add_equal("m.media_class", maybe_media_class);
  conditions.add("NOT m.is_intermediate_system_file");
  // Don't replace this with NOT EXISTS: the database server would first collect all users' files that are in folders.
  // Without FORCE INDEX, it might first read all of the user's folders.
  conditions.add("link.id IS NULL");
  auto joins = fmt::format(R"({}
        LEFT OUTER JOIN (
          folder_media_files AS link
          JOIN folders FORCE INDEX (token)
            ON folders.token = link.folder_token AND folders.maybe_deleted_at IS NULL
        ) ON link.media_file_token = m.token AND folders.owner_user_token = m.maybe_creator_user_token)",
                           maybe_media_class ? own_files_of_a_class_by_id : own_files_by_id);
  return fetch_page<MediaFileListRow>(db, media_files, {joins}, std::move(conditions), KeysetPage{limit, maybe_cursor});
}

// ---- changes ----

namespace {

struct FolderLinkRow {
  FolderToken folder_token;
  MediaFileToken media_file_token;
};

}  // namespace

static Result<std::vector<MediaFileToken>, DatabaseError> filter_existing_media_file_tokens(
    Transactor db, const std::vector<MediaFileToken>& files) {
  auto found = TRY(fetch_in<MediaFileToken>(db, R"(
      SELECT token
      FROM media_files
      WHERE user_deleted_at IS NULL AND mod_deleted_at IS NULL AND token IN ({}))",
                                            {}, files));
  sort_like(files, found);
  return found;
}

static Result<uint64_t, DatabaseError> bulk_insert_folder_media_files(Transactor db, const FolderToken& folder,
                                                                      const std::vector<MediaFileToken>& files) {
  std::vector<FolderLinkRow> links;
  for (const auto& file : files) links.push_back({folder, file});
  return insert_rows(db, "INSERT IGNORE INTO folder_media_files", links);
}

static Result<uint64_t, DatabaseError> bulk_delete_folder_media_files(Transactor db, const FolderToken& folder,
                                                                      const std::vector<MediaFileToken>& files) {
  return execute_in(db, "DELETE FROM folder_media_files WHERE folder_token = ? AND media_file_token IN ({})", {folder},
                    files);
}

// Locks the folder until the transaction ends, so that of two changes at the same time, the second computes the
// previews after the first has been committed. To avoid deadlocks, every change locks its folders before it does
// anything else with them, and in the order of their tokens.
static Result<void, DatabaseError> lock_folder(Transactor db, const FolderToken& folder) {
  TRY(db.execute("SELECT id FROM folders WHERE token = ? FOR UPDATE", folder));
  return {};
}

static constexpr uint64_t any_link = std::numeric_limits<uint64_t>::max();

// Stores the four files that were added last as the folder's previews. Lock the folder first. If you know that all
// newer links belong to deleted files, pass the id of the newest link to look at.
static Result<void, DatabaseError> recompute_folder_last_media_files(Transactor db, const FolderToken& folder,
                                                                     uint64_t newest_link = any_link) {
  // Without the index and the order of the join, the database server may read the links of all newer files, or all
  // files.
  auto newest = TRY(db.fetch_all<MediaFileToken>(R"(
      SELECT STRAIGHT_JOIN m.token
      FROM folder_media_files AS link FORCE INDEX (folder_token_id)
      JOIN media_files AS m ON m.token = link.media_file_token
      WHERE link.folder_token = ? AND link.id <= ? AND m.user_deleted_at IS NULL AND m.mod_deleted_at IS NULL
      ORDER BY link.id DESC
      LIMIT 4)",
                                                 folder, newest_link));
  mysql::Parameters values(newest.begin(), newest.end());
  values.resize(4, std::nullopt);
  values.emplace_back(folder);
  TRY(db.execute(R"(
      UPDATE folders
      SET
        maybe_last_media_file_token_1 = ?,
        maybe_last_media_file_token_2 = ?,
        maybe_last_media_file_token_3 = ?,
        maybe_last_media_file_token_4 = ?
      WHERE token = ?)",
                 std::move(values)));
  return {};
}

Result<std::vector<MediaFileToken>, DatabaseError> add_folder_media_files(mysql::Transaction& transaction,
                                                                          const FolderToken& folder,
                                                                          const std::vector<MediaFileToken>& files) {
  auto accepted = TRY(filter_existing_media_file_tokens(transaction, files));
  if (accepted.empty()) return accepted;
  TRY(lock_folder(transaction, folder));
  TRY(bulk_insert_folder_media_files(transaction, folder, accepted));
  TRY(recompute_folder_last_media_files(transaction, folder));
  return accepted;
}

Result<uint64_t, DatabaseError> remove_folder_media_files(mysql::Transaction& transaction, const FolderToken& folder,
                                                          const std::vector<MediaFileToken>& files) {
  TRY(lock_folder(transaction, folder));
  uint64_t removed = TRY(bulk_delete_folder_media_files(transaction, folder, files));
  TRY(recompute_folder_last_media_files(transaction, folder));
  return removed;
}

Result<MovedMediaFiles, DatabaseError> move_folder_media_files(mysql::Transaction& transaction,
                                                               const FolderToken& source,
                                                               const FolderToken& destination,
                                                               const std::vector<MediaFileToken>& files) {
  TRY(lock_folder(transaction, std::min(source, destination)));
  TRY(lock_folder(transaction, std::max(source, destination)));
  MovedMediaFiles moved;
  moved.removed_from_source_count = TRY(bulk_delete_folder_media_files(transaction, source, files));
  moved.accepted = TRY(filter_existing_media_file_tokens(transaction, files));
  moved.added_to_destination_count = TRY(bulk_insert_folder_media_files(transaction, destination, moved.accepted));
  TRY(recompute_folder_last_media_files(transaction, source));
  TRY(recompute_folder_last_media_files(transaction, destination));
  return moved;
}

namespace {

struct ChangedLink {
  uint64_t id;
  std::optional<uint64_t> maybe_first_preview_id;
};

}  // namespace

Result<void, DatabaseError> renew_folder_previews(mysql::Transaction& transaction, const MediaFileToken& file) {
  Transactor db(transaction);
  // Without FORCE INDEX, MySQL might read all links in the order of the folders.
  auto folders = TRY(db.fetch_all<FolderToken>(R"(
      SELECT folder_token
      FROM folder_media_files FORCE INDEX (media_file_token)
      WHERE media_file_token = ?
      ORDER BY folder_token)",
                                               file));
  for (const auto& folder : folders) {
    TRY(lock_folder(db, folder));
    // All files that were added after the first preview are deleted, except perhaps this one. Skipping them matters
    // when a user deletes thousands of files one after the other.
    auto link = TRY(db.fetch_optional<ChangedLink>(R"(
        SELECT link.id, first.id AS maybe_first_preview_id
        FROM folder_media_files AS link
        JOIN folders ON folders.token = link.folder_token
        LEFT JOIN folder_media_files AS first
          ON first.folder_token = folders.token AND first.media_file_token = folders.maybe_last_media_file_token_1
        WHERE link.folder_token = ? AND link.media_file_token = ?)",
                                                   folder, file));
    if (!link) continue;  // the file has just been removed from the folder
    TRY(recompute_folder_last_media_files(db, folder,
                                          std::max(link->id, link->maybe_first_preview_id.value_or(any_link))));
  }
  return {};
}

}  // namespace mysql_queries
