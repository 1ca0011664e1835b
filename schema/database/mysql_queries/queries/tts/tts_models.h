#pragma once
// The older voice models. A voice can't be found if its creator's row is missing. Changing a voice that doesn't exist
// does nothing and is not an error.
#include <map>
#include <set>

#include "schema/database/mysql_queries/queries/model_weights/model_weights.h"

namespace mysql_queries {

// ---- one voice ----

// An uploaded vocoder. If its row, or that of its creator, is missing, the fields from there are empty.
struct CustomVocoderFields {
  std::string vocoder_token;
  std::string vocoder_title;
  std::string creator_user_token;
  std::string creator_username;
  std::string creator_display_name;
  std::string creator_gravatar_hash;
};
struct TtsModelModeratorFields {
  bool use_default_mel_multiply_factor;
  std::optional<double> maybe_custom_mel_multiply_factor;
  bool creator_is_banned;
  std::string creator_ip_address_creation;
  std::string creator_ip_address_last_update;
  std::optional<DateTime> user_deleted_at;
  std::optional<DateTime> mod_deleted_at;
};
// Voices are cached as this record's JSON.
struct TtsModelRecord {
  std::string model_token;
  TtsModelType tts_model_type;
  std::optional<std::string> text_pipeline_type;
  std::string text_preprocessing_algorithm;
  std::optional<CustomVocoderFields> maybe_custom_vocoder;
  std::optional<pretrained::VocoderType> maybe_default_pretrained_vocoder;
  std::string creator_user_token;
  std::string creator_username;
  std::string creator_display_name;
  std::string creator_gravatar_hash;
  std::string title;
  std::string description_markdown;
  std::string description_rendered_html;
  std::string ietf_language_tag;
  std::string ietf_primary_language_subtag;
  bool is_front_page_featured;
  bool is_twitch_featured;
  std::optional<std::string> maybe_suggested_unique_bot_command;
  uint32_t user_ratings_positive_count;
  uint32_t user_ratings_negative_count;
  uint32_t user_ratings_total_count;
  Visibility creator_set_visibility;  // public if the stored value is unknown
  bool is_locked_from_use;
  bool is_locked_from_user_modification;
  std::optional<ModelWeightToken> maybe_migration_new_model_weights_token;
  DateTime created_at;
  DateTime updated_at;
  std::optional<TtsModelModeratorFields> maybe_moderator_fields;  // always present, but only staff may see them
};
Result<std::optional<TtsModelRecord>, DatabaseError> get_tts_model_by_token(Transactor db, std::string_view token,
                                                                            bool can_see_deleted);

struct TtsModelDetails {
  // If one of these four is absent, the stored value stays.
  std::optional<pretrained::VocoderType> maybe_default_pretrained_vocoder;
  std::optional<std::string> title;
  std::optional<std::string> description_markdown;
  std::optional<std::string> description_rendered_html;

  std::optional<std::string> maybe_custom_vocoder_token;
  std::optional<std::string> text_pipeline_type;
  std::string ietf_language_tag;
  std::string ietf_primary_language_subtag;
  Visibility creator_set_visibility;
};
Result<void, DatabaseError> edit_tts_model_details(Transactor db, std::string_view token,
                                                   const TtsModelDetails& details, std::string_view ip_address);
Result<void, DatabaseError> edit_tts_model_details_as_mod(Transactor db, std::string_view token,
                                                          const TtsModelDetails& details, const UserToken& moderator);

struct TtsModelModeratorDetails {
  std::optional<bool> is_public_listing_approved;
  bool is_locked_from_user_modification;
  bool is_locked_from_use;
  std::optional<std::string> maybe_mod_comments;
  bool is_front_page_featured;
  bool is_twitch_featured;
  std::optional<std::string> maybe_suggested_unique_bot_command;
  bool use_default_mel_multiply_factor;
  std::optional<double> maybe_custom_mel_multiply_factor;
};
Result<void, DatabaseError> edit_tts_model_moderator_details(Transactor db, std::string_view token,
                                                             const TtsModelModeratorDetails& details,
                                                             const UserToken& moderator);

// The creator and the moderators each have their own deletion mark. A voice counts as deleted while either is set.
Result<void, DatabaseError> set_tts_model_deleted_as_user(Transactor db, std::string_view token, bool is_deleted,
                                                          std::string_view ip_address);
Result<void, DatabaseError> set_tts_model_deleted_as_mod(Transactor db, std::string_view token, bool is_deleted,
                                                         const UserToken& moderator);

// ---- lists, in no particular order ----

struct TtsModelRecordForList {
  std::string model_token;
  std::string tts_model_type;
  std::string creator_user_token;
  std::string creator_username;
  std::string creator_display_name;
  std::string creator_gravatar_hash;
  std::string title;
  std::string ietf_language_tag;
  std::string ietf_primary_language_subtag;
  bool is_locked_from_use;
  bool is_front_page_featured;
  bool is_twitch_featured;
  std::optional<std::string> maybe_suggested_unique_bot_command;
  uint32_t user_ratings_positive_count;
  uint32_t user_ratings_negative_count;
  uint32_t user_ratings_total_count;
  Visibility creator_set_visibility;
  DateTime created_at;
  DateTime updated_at;
};
// Lists the voices of one creator or of all users. Includes private voices, but no deleted ones.
Result<std::vector<TtsModelRecordForList>, DatabaseError> list_tts_models(
    Transactor db, const std::optional<std::string>& scope_creator_username = {}, bool include_locked_from_use = false);

// Returns those of the voices that are deleted, or that aren't public and belong to someone else than the viewer.
Result<std::vector<std::string>, DatabaseError> filter_unlisted_tts_models(Transactor db,
                                                                           const std::vector<std::string>& tokens,
                                                                           const std::optional<UserToken>& viewer);

// An entry in the list of voices, which is either an older voice or one that is stored as model weights.
struct TtsModelForListMigrationWrapper : std::variant<TtsModelRecordForList, ModelWeightForTts> {
  using variant::variant;
  const std::string& token() const;
  const std::string& title() const;
};

struct TrendingModel {
  std::string model_token;
  std::string ietf_primary_language_subtag;
  WindowName window_name;
  int64_t numeric_value;
};
// Returns the best public voices of each time window: up to 20 English voices and up to 10 in each of
// the other languages that have trends. English comes first. Within a language, the highest values come first.
Result<std::vector<TrendingModel>, DatabaseError> list_trending_tts_models(Transactor db);

// Maps the token of each voice to its categories. Leaves out voices that have none, are deleted or are locked from use.
using TtsModelCategoryMap = std::map<std::string, std::set<std::string>>;
Result<TtsModelCategoryMap, DatabaseError> fetch_and_build_tts_model_category_map(Transactor db);

}  // namespace mysql_queries
