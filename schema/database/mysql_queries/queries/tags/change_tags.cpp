#include "schema/database/mysql_queries/in_list.h"
#include "schema/database/mysql_queries/insert_rows.h"
#include "schema/database/mysql_queries/queries/tags/tags.h"

namespace mysql_queries {

// ---- use counts ----

// Locks the tags in the order of their tokens, so that two transactions that need the same tags don't deadlock.
static Result<void, DatabaseError> lock_tags(Transactor db, const std::vector<TagToken>& tags) {
  TRY(execute_in(db, "SELECT id FROM tags FORCE INDEX (token) WHERE token IN ({}) ORDER BY token FOR UPDATE", {},
                 tags));
  return {};
}

// Sets the use counts of the files' tags to `new_count`. In that expression, `of_files.uses` is how many of the files,
// not counting deleted ones, have the tag. The indexes are forced because the database locks every row that it reads,
// and might otherwise read rows that other transactions have locked.
static Result<void, DatabaseError> change_use_counts(Transactor db, const std::vector<MediaFileToken>& files,
                                                     std::string_view new_count) {
  auto update = fmt::format(R"(
      UPDATE (
        SELECT media_file_tags.tag_token, COUNT(*) AS uses
        FROM media_file_tags FORCE INDEX (PRIMARY)
        STRAIGHT_JOIN media_files FORCE INDEX (token) ON media_files.token = media_file_tags.media_file_token
        WHERE media_files.user_deleted_at IS NULL
          AND media_files.mod_deleted_at IS NULL
          AND media_file_tags.media_file_token IN ({{}})
        GROUP BY media_file_tags.tag_token
      ) AS of_files
      STRAIGHT_JOIN tags FORCE INDEX (token) ON tags.token = of_files.tag_token
      SET tags.use_count = {})",
                            new_count);
  TRY(execute_in(db, update, {}, files));
  return {};
}

// Subtracts the files' uses from the counts before the change, and adds their new uses after it. Files and tags are
// locked first, because a statement that waits for a lock sees the data from before it waited.
Result<void, DatabaseError> change_and_count_tags(mysql::Transaction& transaction,
                                                  const std::vector<MediaFileToken>& files,
                                                  const std::function<Result<void, DatabaseError>()>& change,
                                                  std::vector<TagToken> new_tags) {
  Transactor db(transaction);
  TRY(execute_in(db, "SELECT id FROM media_files WHERE token IN ({}) FOR UPDATE", {}, files));
  auto tags = TRY(fetch_in<TagToken>(
      db, "SELECT DISTINCT tag_token FROM media_file_tags WHERE media_file_token IN ({})", {}, files));
  std::ranges::move(new_tags, std::back_inserter(tags));
  TRY(lock_tags(db, tags));
  TRY(change_use_counts(db, files, "tags.use_count - LEAST(tags.use_count, of_files.uses)"));
  TRY(change());
  return change_use_counts(db, files, "tags.use_count + of_files.uses");
}

// ---- applying ----

namespace {

struct TagValueRow {
  TagToken token = TagToken::generate();
  std::string tag_value, tag_value_lowercase;
  UserToken creator_user_token;
};
struct TagLinkRow {
  MediaFileToken media_file_token;
  TagToken tag_token;
  UserToken user_token;
};

}  // namespace

// Creates the tags that don't exist yet and restores deleted ones. Locks them all, so that none is deleted meanwhile.
static Result<void, DatabaseError> upsert_tags(Transactor db, const UserToken& owner,
                                               const std::vector<NewTagValue>& values) {
  std::vector<TagValueRow> rows;
  for (const auto& value : values)
    rows.push_back(
        {.tag_value = value.tag_value, .tag_value_lowercase = value.tag_value_lowercase, .creator_user_token = owner});
  TRY(insert_rows(db, "INSERT INTO tags", rows, "ON DUPLICATE KEY UPDATE maybe_deleted_at = NULL"));
  return {};
}

static Result<std::vector<TagRow>, DatabaseError> select_tags_by_lowercase_values(
    Transactor db, const UserToken& owner, const std::vector<NewTagValue>& values) {
  std::vector<std::string> lowercase;
  for (const auto& value : values) lowercase.push_back(value.tag_value_lowercase);
  auto tags = TRY(fetch_in<TagRow>(db, R"(
      SELECT id, token, tag_value, tag_value_lowercase, use_count
      FROM tags
      WHERE creator_user_token = ? AND maybe_deleted_at IS NULL AND tag_value_lowercase IN ({}))",
                                   {owner}, lowercase));
  sort_like(lowercase, tags, &TagRow::tag_value_lowercase);
  return tags;
}

static Result<uint64_t, DatabaseError> delete_media_file_tags_not_in_set(Transactor db, const UserToken& user,
                                                                         const std::vector<MediaFileToken>& files,
                                                                         const std::vector<TagToken>& kept) {
  std::string others = kept.empty() ? "" : fmt::format("tag_token NOT IN ({}) AND ", mysql::placeholders(kept.size()));
  return execute_in(
      db, fmt::format("DELETE FROM media_file_tags WHERE user_token = ? AND {}media_file_token IN ({{}})", others),
      with_list({user}, kept), files);
}

static Result<void, DatabaseError> link_media_files(Transactor db, const UserToken& user,
                                                    const std::vector<MediaFileToken>& files,
                                                    const std::vector<TagToken>& tags) {
  std::vector<TagLinkRow> links;
  for (const auto& file : files)
    for (const auto& tag : tags) links.push_back({file, tag, user});
  TRY(insert_rows(db, "INSERT IGNORE INTO media_file_tags", links));
  return {};
}

static std::vector<TagToken> tokens_of(std::vector<TagRow> tags) {
  std::vector<TagToken> tokens;
  for (auto& tag : tags) tokens.push_back(std::move(tag.token));
  return tokens;
}

Result<ApplyTagsOutcome, DatabaseError> apply_tags_to_media_files(mysql::Transaction& transaction,
                                                                  const UserToken& user,
                                                                  const std::vector<MediaFileToken>& files,
                                                                  const std::vector<NewTagValue>& values,
                                                                  bool replace) {
  Transactor db(transaction);
  ApplyTagsOutcome outcome{};
  auto change = [&]() -> Result<void, DatabaseError> {
    TRY(upsert_tags(db, user, values));
    auto applied = tokens_of(TRY(select_tags_by_lowercase_values(db, user, values)));
    if (replace) outcome.removed_link_count = TRY(delete_media_file_tags_not_in_set(db, user, files, applied));
    return link_media_files(db, user, files, applied);
  };
  auto present = tokens_of(TRY(select_tags_by_lowercase_values(db, user, values)));
  TRY(change_and_count_tags(transaction, files, change, std::move(present)));
  outcome.tags = TRY(select_tags_by_lowercase_values(db, user, values));
  return outcome;
}

// ---- renaming and deleting ----

Result<bool, DatabaseInsertError> rename_tag(mysql::Transaction& transaction, const TagToken& tag,
                                             const UserToken& owner, const NewTagValue& value) {
  Transactor db(transaction);
  auto live = TRY(db.fetch_optional<uint64_t>(
      "SELECT id FROM tags WHERE token = ? AND creator_user_token = ? AND maybe_deleted_at IS NULL FOR UPDATE", tag,
      owner));
  if (!live) return false;
  // If a deleted tag has the name, remove its row, together with links that still refer to it.
  TRY(db.execute(R"(
      DELETE tags, media_file_tags
      FROM tags
      LEFT JOIN media_file_tags ON media_file_tags.tag_token = tags.token
      WHERE tags.creator_user_token = ? AND tags.tag_value_lowercase = ? AND tags.maybe_deleted_at IS NOT NULL)",
                 owner, value.tag_value_lowercase));
  TRY(db.execute("UPDATE tags SET tag_value = ?, tag_value_lowercase = ? WHERE id = ?", value.tag_value,
                 value.tag_value_lowercase, *live));
  return true;
}

Result<std::optional<uint64_t>, DatabaseError> delete_tag(mysql::Transaction& transaction, const TagToken& tag,
                                                          const UserToken& owner) {
  Transactor db(transaction);
  auto deleted = TRY(db.execute(R"(
      UPDATE tags
      SET maybe_deleted_at = NOW(), use_count = 0
      WHERE token = ? AND creator_user_token = ? AND maybe_deleted_at IS NULL)",
                                tag, owner));
  if (deleted.rows_affected == 0) return std::nullopt;
  return TRY(db.execute("DELETE FROM media_file_tags WHERE tag_token = ?", tag)).rows_affected;
}

}  // namespace mysql_queries
