#pragma once
// Uploaded vocoders for the older voice models. A vocoder can't be found if its creator's row is missing.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/enums/model_weights.h"

namespace mysql_queries {

struct VocoderModelRecord {
  std::string vocoder_token;
  VocoderType vocoder_type;
  std::string creator_user_token;
  std::string creator_username;
  std::string creator_display_name;
  std::string creator_gravatar_hash;
  bool creator_is_banned;
  std::string title;
  std::string description_markdown;
  std::string description_rendered_html;
  bool is_staff_recommended;
  bool is_mod_disabled_from_public_use;
  bool is_mod_disabled_from_author_use;
  bool is_mod_author_editing_locked;
  Visibility creator_set_visibility;
  DateTime created_at;
  DateTime updated_at;
  std::string creator_ip_address_creation;
  std::string creator_ip_address_last_update;
  std::optional<DateTime> mod_deleted_at;
  std::optional<DateTime> user_deleted_at;
};
Result<std::optional<VocoderModelRecord>, DatabaseError> get_vocoder_model_by_token(Transactor db,
                                                                                    std::string_view token,
                                                                                    bool can_see_deleted);

struct VocoderModelListItem {
  std::string vocoder_token;
  VocoderType vocoder_type;
  std::string creator_user_token;
  std::string creator_username;
  std::string creator_display_name;
  std::string creator_gravatar_hash;
  std::string title;
  bool is_staff_recommended;
  bool is_mod_disabled_from_public_use;
  bool is_mod_disabled_from_author_use;
  bool is_mod_author_editing_locked;
  DateTime created_at;
  DateTime updated_at;
  std::optional<DateTime> user_deleted_at;
  std::optional<DateTime> mod_deleted_at;
};
// Lists the vocoders of one creator or of all users, in no particular order and without deleted ones. Only vocoders
// that staff have disabled count as non-public, whatever their `creator_set_visibility` is.
Result<std::vector<VocoderModelListItem>, DatabaseError> list_vocoder_models(
    Transactor db, const std::optional<std::string>& scope_creator_username = {}, bool include_non_public = false);

}  // namespace mysql_queries
