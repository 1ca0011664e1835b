#include "schema/database/mysql_queries/in_list.h"
#include "schema/database/mysql_queries/insert_rows.h"
#include "schema/database/mysql_queries/queries/tags/tags.h"

namespace mysql_queries {

// The tags are locked by a statement of its own: one that waits for a row counts what there was before it waited.
static Result<void, DatabaseError> recount_tag_use_counts(mysql::Transaction& transaction,
                                                          const std::vector<TagToken>& tags) {
  Transactor db(transaction);
  TRY(execute_in(db, "SELECT id FROM tags WHERE token IN ({}) FOR UPDATE", {}, tags));
  TRY(execute_in(db, R"(
      UPDATE tags
      SET use_count = (
        SELECT COUNT(*)
        FROM media_file_tags
        JOIN media_files ON media_files.token = media_file_tags.media_file_token
        WHERE media_file_tags.tag_token = tags.token
          AND media_files.user_deleted_at IS NULL
          AND media_files.mod_deleted_at IS NULL
      )
      WHERE tags.token IN ({}))",
                 {}, tags));
  return {};
}

Result<void, DatabaseError> recount_tags_for_media_file(const mysql::Pool& pool, const MediaFileToken& file) {
  auto tags = TRY(
      Transactor(pool).fetch_all<TagToken>("SELECT tag_token FROM media_file_tags WHERE media_file_token = ?", file));
  if (tags.empty()) return {};
  return pool.transaction([&](mysql::Transaction& transaction) { return recount_tag_use_counts(transaction, tags); });
}

// ---- applying ----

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

// Makes the tags that don't exist yet and revives deleted ones. Locks them all, so that nobody deletes one meanwhile.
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

Result<ApplyTagsOutcome, DatabaseError> apply_tags_to_media_files(mysql::Transaction& transaction,
                                                                  const UserToken& user,
                                                                  const std::vector<MediaFileToken>& files,
                                                                  const std::vector<NewTagValue>& values,
                                                                  bool replace) {
  Transactor db(transaction);
  // Whoever tags or deletes one of the files meanwhile would change links or counts that the other doesn't see.
  TRY(execute_in(db, "SELECT id FROM media_files WHERE token IN ({}) FOR UPDATE", {}, files));
  std::vector<TagToken> changed;
  if (replace)
    changed = TRY(fetch_in<TagToken>(
        db, "SELECT DISTINCT tag_token FROM media_file_tags WHERE user_token = ? AND media_file_token IN ({})", {user},
        files));

  TRY(upsert_tags(db, user, values));
  std::vector<TagToken> applied;
  for (auto& tag : TRY(select_tags_by_lowercase_values(db, user, values))) applied.push_back(std::move(tag.token));
  uint64_t removed_link_count = replace ? TRY(delete_media_file_tags_not_in_set(db, user, files, applied)) : 0;

  std::vector<TagLinkRow> links;
  for (const auto& file : files)
    for (const auto& tag : applied) links.push_back({file, tag, user});
  TRY(insert_rows(db, "INSERT IGNORE INTO media_file_tags", links));

  changed.insert(changed.end(), applied.begin(), applied.end());
  TRY(recount_tag_use_counts(transaction, changed));
  auto recounted = TRY(select_tags_by_lowercase_values(db, user, values));
  return ApplyTagsOutcome{std::move(recounted), removed_link_count};
}

// ---- renaming and deleting ----

Result<bool, DatabaseInsertError> rename_tag(mysql::Transaction& transaction, const TagToken& tag,
                                             const UserToken& owner, const NewTagValue& value) {
  Transactor db(transaction);
  auto live = TRY(db.fetch_optional<uint64_t>(
      "SELECT id FROM tags WHERE token = ? AND creator_user_token = ? AND maybe_deleted_at IS NULL FOR UPDATE", tag,
      owner));
  if (!live) return false;
  // A deleted tag gives its name up, and with it what still has the tag.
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
