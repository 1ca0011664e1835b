#pragma once
// Uploaded model weights, with their creator, cover image and counts. One whose creator is gone can't be found.
#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/pages.h"
#include "schema/database/mysql_queries/queries/media_files/media_file_records.h"

namespace mysql_queries {

// ---- one weight ----

struct ModelWeightTitle {
  ModelWeightToken token;
  std::string title;
  WeightsType weights_type;
  WeightsCategory weights_category;
  std::optional<std::string> maybe_description_markdown;
  std::optional<std::string> maybe_description_rendered_html;
};
struct ModelWeightSource {
  UserToken creator_user_token;
  std::string creator_username;
  std::string creator_display_name;
  std::string creator_gravatar_hash;
  std::string creator_ip_address;
  Visibility creator_set_visibility;
  std::optional<UserToken> maybe_last_update_user_token;
  std::optional<std::string> original_download_url;
  std::optional<std::string> original_filename;
  uint64_t file_size_bytes;
  std::string file_checksum_sha2;
  std::string public_bucket_hash;
  std::optional<std::string> maybe_public_bucket_prefix;
  std::optional<std::string> maybe_public_bucket_extension;
};
struct ModelWeightCoverImage {
  std::optional<std::string> maybe_cover_image_public_bucket_hash;
  std::optional<std::string> maybe_cover_image_public_bucket_prefix;
  std::optional<std::string> maybe_cover_image_public_bucket_extension;
};
struct ModelWeightTimes {
  uint32_t version;
  DateTime created_at;
  DateTime updated_at;
  std::optional<DateTime> user_deleted_at;
  std::optional<DateTime> mod_deleted_at;
};

// Staff see it as JSON, too.
struct RetrievedModelWeight {
  Flattened<ModelWeightTitle> title;
  std::optional<std::string> maybe_ietf_language_tag;
  std::optional<std::string> maybe_ietf_primary_language_subtag;
  Flattened<ModelWeightSource> source;
  Flattened<ModelWeightCoverImage> cover_image;
  Flattened<MediaFileStats> stats;
  uint64_t cached_usage_count;
  bool is_featured;
  Flattened<ModelWeightTimes> times;
};
Result<std::optional<RetrievedModelWeight>, DatabaseError> get_weight_by_token(Transactor db,
                                                                               const ModelWeightToken& token,
                                                                               bool can_see_deleted);

// A weight that stands for an older voice. It is cached as this record's JSON.
struct ModelWeightForLegacyTtsInfo {
  Flattened<ModelWeightTitle> title;
  Flattened<ModelWeightSource> source;
  Flattened<ModelWeightCoverImage> cover_image;
  Flattened<MediaFileStats> stats;
  std::optional<std::string> maybe_ietf_language_tag;  // this and the next three only voices have
  std::optional<std::string> maybe_ietf_primary_language_subtag;
  std::optional<pretrained::VocoderType> maybe_default_pretrained_vocoder;
  std::optional<std::string> maybe_text_pipeline_type;
  Flattened<ModelWeightTimes> times;
};
Result<std::optional<ModelWeightForLegacyTtsInfo>, DatabaseError> get_weight_for_legacy_tts_info(Transactor db,
                                                                                                 std::string_view token,
                                                                                                 bool can_see_deleted);
// By the token of the older voice that it replaces.
Result<std::optional<ModelWeightForLegacyTtsInfo>, DatabaseError> get_weight_for_legacy_tts_info_with_legacy_tts_token(
    Transactor db, std::string_view legacy_tts_token, bool can_see_deleted);

// ---- changes; those of a weight that doesn't exist do nothing ----

// What is absent stays as it is.
struct ModelWeightChanges {
  std::optional<std::string> title;
  std::optional<std::string> description_markdown, description_rendered_html;
  std::optional<Visibility> visibility;
  std::optional<std::optional<MediaFileToken>> cover_image;  // an empty one removes it
  std::optional<std::string> ietf_language_tag, ietf_primary_language_subtag;
};
// Raises the version. To change nothing is an error.
Result<void> update_weights(Transactor db, const ModelWeightToken& token, const ModelWeightChanges& changes);
Result<void, DatabaseError> set_model_weight_cover_image(Transactor db, const ModelWeightToken& token,
                                                         const std::optional<MediaFileToken>& maybe_cover_image);

Result<void, DatabaseError> delete_weights_as_user(Transactor db, const ModelWeightToken& token);
Result<void, DatabaseError> delete_weights_as_mod(Transactor db, const ModelWeightToken& token);
// What a moderator deleted stays deleted.
Result<void, DatabaseError> undelete_weights_as_user(Transactor db, const ModelWeightToken& token);
// Whoever deleted it.
Result<void, DatabaseError> undelete_weights_as_mod(Transactor db, const ModelWeightToken& token);

// ---- lists; none shows deleted weights, unless it says so ----

struct ModelWeightFilter {
  std::optional<std::string> maybe_creator_username;
  std::optional<WeightsType> maybe_weights_type;
  std::optional<WeightsCategory> maybe_weights_category;
  bool include_non_public = false;
  bool include_mod_deleted = false, include_user_deleted = false;
};
struct ListedModelWeight {
  uint64_t weight_id;  // for cursors
  Flattened<RetrievedModelWeight> weight;
};
// In pages by id. The rows before a reversed cursor come in the order of the other pages.
Result<std::vector<ListedModelWeight>, DatabaseError> list_available_weights(Transactor db,
                                                                             const ModelWeightFilter& filter,
                                                                             const KeysetPage& page);

struct WeightsByUserPage {
  std::vector<RetrievedModelWeight> records;
  uint64_t total_page_count;  // how many are full
};
// In numbered pages by age.
Result<WeightsByUserPage, DatabaseError> list_weights_by_creator_username(Transactor db,
                                                                          const ModelWeightFilter& filter,
                                                                          const OffsetPage& page);
// Public ones, in the order of the tokens.
Result<std::vector<RetrievedModelWeight>, DatabaseError> list_weights_by_tokens(
    Transactor db, const std::vector<ModelWeightToken>& tokens, bool can_see_deleted);

// A weight in the list of voices.
struct ModelWeightForTts {
  ModelWeightToken token;
  WeightsType weight_type;
  std::string title;
  UserToken creator_user_token;
  std::string creator_username;
  std::string creator_display_name;
  std::string creator_gravatar_hash;
  std::string ietf_language_tag;  // "en" when nothing is known
  std::string ietf_primary_language_subtag;
  Visibility creator_set_visibility;
  DateTime created_at;
  DateTime updated_at;
};
// All voices, in no particular order and of any visibility.
Result<std::vector<ModelWeightForTts>, DatabaseError> list_model_weights_for_text_to_speech(Transactor db);

struct ModelWeightInfoLite {
  ModelWeightToken token;
  WeightsType weights_type;
};
// Every weight there ever was.
Result<std::vector<ModelWeightInfoLite>, DatabaseError> list_model_weight_info_lite(Transactor db);

}  // namespace mysql_queries
