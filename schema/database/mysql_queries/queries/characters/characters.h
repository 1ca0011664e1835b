#pragma once
// Characters for video prompts. The partner site Vezero creates them. Until it has finished, a character is pending,
// which means that it is not active. Unless a comment says otherwise, these functions don't return deleted characters.
// Changing a character that is deleted or doesn't exist does nothing.
#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/pages.h"
#include "schema/public/enums/prompts.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct NewCharacter {
  CharacterType character_type = CharacterType::VezeroSeedance;
  std::string character_name;
  std::optional<std::string> maybe_description;
  std::optional<MediaFileToken> maybe_original_upload_media_token;  // the image it is made from
  std::optional<UserToken> maybe_creator_user_token;
  std::string creator_ip_address;
  std::string vezero_character_id;  // the partner's id and name for it
  std::string vezero_character_name;
  std::optional<InferenceJobToken> maybe_generic_inference_job_token;
};
Result<CharacterToken, DatabaseError> create_pending_character(Transactor db, const NewCharacter& character);

struct CharacterRecord {
  CharacterToken token;
  CharacterType character_type;
  bool is_active;
  std::optional<std::string> character_name;
  std::optional<std::string> maybe_description;
  std::optional<MediaFileToken> maybe_avatar_media_token;
  std::optional<MediaFileToken> maybe_full_image_media_token;
  std::optional<MediaFileToken> maybe_original_upload_media_token;
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<std::string> vezero_character_id;
  std::optional<std::string> vezero_character_name;
  std::optional<std::string> maybe_vezero_asset_id;
};
Result<std::optional<CharacterRecord>, DatabaseError> get_character_by_token(Transactor db,
                                                                             const CharacterToken& token);

struct CharacterOwnershipRecord {
  CharacterToken token;
  std::optional<UserToken> maybe_creator_user_token;
  bool is_active;
  bool is_deleted;
};
Result<std::optional<CharacterOwnershipRecord>, DatabaseError> get_character_by_token_including_deleted(
    Transactor db, const CharacterToken& token);

struct CharacterListRow {
  uint64_t id;
  reflect::Flattened<CharacterRecord> character;
};
// Returns active characters, newest first, 50 per page.
Result<NewestFirstPage<CharacterListRow>, DatabaseError> list_active_characters_for_user(
    Transactor db, const UserToken& creator, std::optional<uint64_t> maybe_cursor);

struct CharacterPromptData {
  CharacterToken token;
  bool is_active;
  std::optional<std::string> character_name;
  std::optional<std::string> vezero_character_id;
  std::optional<std::string> vezero_character_name;
};
// Returns pending characters, too. The order is unspecified.
Result<std::vector<CharacterPromptData>, DatabaseError> batch_lookup_characters_by_token_for_prompting(
    Transactor db, const std::vector<CharacterToken>& tokens);

struct CharacterEdit {
  std::optional<std::string> maybe_new_name;  // also stored as the partner's name for it
  bool changes_description = false;
  std::optional<std::string> maybe_description;
};
// Values that `edit` doesn't set stay as they are in the row, unless a name is NULL: the partner's name then becomes
// the character's name, and a name that is still NULL becomes an empty string.
Result<void, DatabaseError> update_character_name_and_description(Transactor db, const CharacterToken& token,
                                                                  const CharacterEdit& edit);
Result<void, DatabaseError> delete_character(Transactor db, const CharacterToken& token);

}  // namespace mysql_queries
