/*
 * Stores characters and reads them back for their creators and for prompting. A new character is
 * inactive: it can be looked up by token at once, but appears in its creator's list only when
 * is_active is set. Deletion just sets deleted_at, after which the reads and edits here skip the
 * row, except for get_character_by_token_including_deleted.
 */
#include "schema/database/mysql_queries/queries/characters/characters.h"

#include "lib/log/log.h"
#include "schema/database/mysql_queries/in_list.h"

namespace mysql_queries {

namespace {

struct CharacterRow {
  CharacterToken token = CharacterToken::generate();
  bool is_active = false;
  reflect::Flattened<NewCharacter> character;
};

}  // namespace

// The token is generated with the row, before the insert, so it can be returned without a further
// query.
Result<CharacterToken, DatabaseError> create_pending_character(Transactor db, const NewCharacter& character) {
  CharacterRow row{.character = character};
  auto inserted = TRY(db.insert("characters", row));
  log_info("Created pending character {} (record ID {})", row.token, inserted.last_insert_id);
  return row.token;
}

// The single lookup and the list share these columns, so a change must suit both CharacterRecord
// and CharacterListRow.
static constexpr std::string_view character_columns = R"(
        token,
        character_type,
        is_active,
        character_name,
        maybe_description,
        maybe_avatar_media_token,
        maybe_full_image_media_token,
        maybe_original_upload_media_token,
        maybe_creator_user_token,
        vezero_character_id,
        vezero_character_name,
        maybe_vezero_asset_id)";

Result<std::optional<CharacterRecord>, DatabaseError> get_character_by_token(Transactor db,
                                                                             const CharacterToken& token) {
  return db.fetch_optional<CharacterRecord>(
      fmt::format("SELECT {} FROM characters WHERE token = ? AND deleted_at IS NULL", character_columns), token);
}

// Lets a caller tell a deleted character from one that isn't in the table, which
// get_character_by_token reports alike.
Result<std::optional<CharacterOwnershipRecord>, DatabaseError> get_character_by_token_including_deleted(
    Transactor db, const CharacterToken& token) {
  return db.fetch_optional<CharacterOwnershipRecord>(R"(
      SELECT
        token,
        maybe_creator_user_token,
        is_active,
        deleted_at IS NOT NULL AS is_deleted
      FROM characters
      WHERE token = ?)",
                                                     token);
}

Result<NewestFirstPage<CharacterListRow>, DatabaseError> list_active_characters_for_user(
    Transactor db, const UserToken& creator, std::optional<uint64_t> maybe_cursor) {
  constexpr size_t page_size = 50;
  // The cursor is exclusive: with 120, the page starts at the highest matching id below 120. One
  // row more than the page is read, 51 in all, which shows whether anything follows a full page.
  return cut_page(TRY(db.fetch_all<CharacterListRow>(fmt::format(R"(
      SELECT id, {}
      FROM characters
      WHERE maybe_creator_user_token = ?
        AND is_active
        AND deleted_at IS NULL
        AND id < ?
      ORDER BY id DESC
      LIMIT ?)",
                                                                 character_columns),
                                                     creator, cursor_or_newest(maybe_cursor), page_size + 1)),
                  page_size);
}

Result<std::vector<CharacterPromptData>, DatabaseError> batch_lookup_characters_by_token_for_prompting(
    Transactor db, const std::vector<CharacterToken>& tokens) {
  // Deleted and unknown tokens are missing from the result, and inactive characters are included
  // with their flag. The query sets no order, so match the results by token and not by position.
  return fetch_in<CharacterPromptData>(db, R"(
      SELECT token, is_active, character_name, vezero_character_id, vezero_character_name
      FROM characters
      WHERE deleted_at IS NULL
        AND token IN ({}))",
                                       {}, tokens);
}

Result<void, DatabaseError> update_character_name_and_description(Transactor db, const CharacterToken& token,
                                                                  const CharacterEdit& edit) {
  // Without a new name both names keep their values, and a NULL vezero_character_name is filled
  // from character_name. The description needs its own flag because an empty optional alone is
  // ambiguous: with changes_description set it clears the column, otherwise the stored text stays.
  TRY(db.execute(R"(
      UPDATE characters
      SET
        vezero_character_name = COALESCE(?, vezero_character_name, character_name, ''),
        character_name = COALESCE(?, character_name, ''),
        maybe_description = IF(?, ?, maybe_description)
      WHERE token = ? AND deleted_at IS NULL
      LIMIT 1)",
                 edit.maybe_new_name, edit.maybe_new_name, edit.changes_description, edit.maybe_description, token));
  return {};
}

Result<void, DatabaseError> delete_character(Transactor db, const CharacterToken& token) {
  // The condition on deleted_at keeps the time of the first deletion if the call is repeated.
  TRY(db.execute("UPDATE characters SET deleted_at = NOW() WHERE token = ? AND deleted_at IS NULL LIMIT 1", token));
  return {};
}

}  // namespace mysql_queries
