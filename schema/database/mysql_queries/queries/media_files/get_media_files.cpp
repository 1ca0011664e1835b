/*
 * Looks up media files by token and answers questions about their visibility and creators. The
 * lookups of whole records share one template, which takes the SELECT for the record type, adds
 * the token list and hides deleted files unless told otherwise. The other queries read only the
 * columns they need and handle deletion each in its own way, so check the WHERE clause before
 * reusing one.
 */
#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"

#include "schema/database/mysql_queries/in_list.h"
#include "schema/database/mysql_queries/queries/media_files/select_media_files.h"

namespace mysql_queries {

template <class Record>
static Result<std::vector<Record>, DatabaseError> fetch(Transactor db, const std::vector<MediaFileToken>& tokens,
                                                        bool can_see_deleted) {
  // MySQL rejects an empty IN list, so this case must not reach the database.
  if (tokens.empty()) return {};
  auto values = padded(tokens);
  // The placeholders are counted from the padded list, not from `tokens`, so that they match the
  // values that are bound.
  auto sql = fmt::format("{}WHERE m.token IN ({})", select_media_files<Record>(), mysql::placeholders(values.size()));
  // Extends the WHERE clause, so no ORDER BY or LIMIT may be added before it.
  sql += and_live_unless(can_see_deleted);
  return db.fetch_all<Record>(sql, std::move(values));
}

Result<std::vector<MediaFile>, DatabaseError> batch_get_media_files(Transactor db,
                                                                    const std::vector<MediaFileToken>& tokens,
                                                                    bool can_see_deleted) {
  return fetch<MediaFile>(db, tokens, can_see_deleted);
}

Result<std::optional<MediaFile>, DatabaseError> get_media_file(Transactor db, const MediaFileToken& token,
                                                               bool can_see_deleted) {
  auto files = TRY(fetch<MediaFile>(db, {token}, can_see_deleted));
  if (files.empty()) return std::nullopt;
  return std::move(files.front());
}

Result<std::vector<MediaFileListItem>, DatabaseError> batch_get_media_files_by_tokens(
    Transactor db, const std::vector<MediaFileToken>& tokens, bool can_see_deleted) {
  return fetch<MediaFileListItem>(db, tokens, can_see_deleted);
}

Result<std::vector<MediaFileToken>, DatabaseError> filter_private_or_deleted_media_files(
    Transactor db, const std::vector<MediaFileToken>& tokens, bool can_see_private) {
  // `can_see_private` is bound before the tokens because its placeholder comes first. If it is
  // true, NOT ? is 0 and only deleted files are returned; if false, private ones are returned as
  // well. A token without a row is not returned, so its absence doesn't prove that the file
  // exists.
  return fetch_in<MediaFileToken>(db, R"(
      SELECT token
      FROM media_files
      WHERE (user_deleted_at IS NOT NULL OR mod_deleted_at IS NOT NULL OR (creator_set_visibility = 'private' AND NOT ?))
        AND token IN ({}))",
                                  {can_see_private}, tokens);
}

namespace {

// Reads the class and the type as IfReadable, so that a stored value unknown to this program can
// be replaced below instead of failing the whole batch.
struct RawMediaFileThumbnailRow {
  MediaFileToken token;
  IfReadable<MediaFileClass> media_class;
  IfReadable<MediaFileType> media_type;
  MediaFileLocation location;
  uint64_t file_size_bytes;
  DateTime created_at;
};

}  // namespace

Result<std::vector<MediaFileThumbnailRow>, DatabaseError> batch_get_media_file_thumbnails_by_tokens(
    Transactor db, const std::vector<MediaFileToken>& tokens) {
  std::vector<MediaFileThumbnailRow> rows;
  // The `false` leaves out deleted files, so there may be fewer rows than tokens.
  for (auto& raw : TRY(fetch<RawMediaFileThumbnailRow>(db, tokens, false)))
    rows.push_back({std::move(raw.token), raw.media_class.value_or(MediaFileClass::Image),
                    raw.media_type.value_or(MediaFileType::Image), std::move(raw.location), raw.file_size_bytes,
                    raw.created_at});
  return rows;
}

// There are copies of copies. The depth is limited, because anyone could store a long chain of them.
Result<std::vector<PrivateOrDeletedFile>, DatabaseError> find_private_or_deleted_files(
    Transactor db, const std::vector<MediaFileToken>& tokens) {
  // Each step moves to the source of a copy but keeps the token and creator of the requested file,
  // so the result names the copy and not the private original. If public project A was copied from
  // public project B, and B from private C, the rows have depths 0, 1 and 2, all carry A's token,
  // and only the last is private. The walk stops at the first private or deleted file, so a file
  // is returned at most once, and it looks at most 20 sources deep.
  return fetch_in<PrivateOrDeletedFile>(db, R"(
      WITH RECURSIVE originals AS (
        SELECT
          token, maybe_creator_user_token, maybe_creator_anonymous_visitor_token,
          media_class, maybe_scene_source_media_file_token, 0 AS depth,
          creator_set_visibility = 'private' OR user_deleted_at IS NOT NULL OR mod_deleted_at IS NOT NULL AS is_private
        FROM media_files
        WHERE token IN ({})
        UNION ALL
        SELECT
          o.token, o.maybe_creator_user_token, o.maybe_creator_anonymous_visitor_token,
          m.media_class, m.maybe_scene_source_media_file_token, o.depth + 1,
          m.creator_set_visibility = 'private' OR m.user_deleted_at IS NOT NULL OR m.mod_deleted_at IS NOT NULL
        FROM originals AS o
        JOIN media_files AS m ON m.token = o.maybe_scene_source_media_file_token
        WHERE o.media_class = 'project' AND NOT o.is_private AND o.depth < 20
      )
      SELECT token, maybe_creator_user_token, maybe_creator_anonymous_visitor_token FROM originals WHERE is_private)",
                                        {}, tokens);
}

Result<std::optional<MediaFileCreatorTokens>, DatabaseError> find_creator_of_batch(Transactor db,
                                                                                   const BatchGenerationToken& batch) {
  // Files of a batch can share a created_at, so the id breaks the tie and the answer stays the
  // same between calls.
  return db.fetch_optional<MediaFileCreatorTokens>(R"(
      SELECT maybe_creator_user_token, maybe_creator_anonymous_visitor_token
      FROM media_files
      WHERE maybe_batch_token = ?
      ORDER BY created_at, id
      LIMIT 1)",
                                                   batch);
}

Result<std::optional<MediaFileForCoverCheck>, DatabaseError> lookup_media_file_for_cover_check(
    Transactor db, const MediaFileToken& token) {
  // A deleted file gives nullopt, just like one that doesn't exist.
  return db.fetch_optional<MediaFileForCoverCheck>(R"(
      SELECT maybe_creator_user_token, media_class, media_type, maybe_cover_image_media_file_token
      FROM media_files
      WHERE token = ? AND user_deleted_at IS NULL AND mod_deleted_at IS NULL)",
                                                   token);
}

}  // namespace mysql_queries
