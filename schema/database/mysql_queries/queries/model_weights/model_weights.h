#pragma once
// Uploaded model weights, with their creator, cover image and counts. Unless a comment says otherwise, weights whose
// creator no longer exists are not returned.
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

// Staff can also see this record as JSON.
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

// A weight that replaces an older voice. The cache stores it as the JSON of this record.
struct ModelWeightForLegacyTtsInfo {
  Flattened<ModelWeightTitle> title;
  Flattened<ModelWeightSource> source;
  Flattened<ModelWeightCoverImage> cover_image;
  Flattened<MediaFileStats> stats;
  std::optional<std::string> maybe_ietf_language_tag;  // only voices have this and the next three
  std::optional<std::string> maybe_ietf_primary_language_subtag;
  std::optional<pretrained::VocoderType> maybe_default_pretrained_vocoder;
  std::optional<std::string> maybe_text_pipeline_type;
  Flattened<ModelWeightTimes> times;
};
Result<std::optional<ModelWeightForLegacyTtsInfo>, DatabaseError> get_weight_for_legacy_tts_info(Transactor db,
                                                                                                 std::string_view token,
                                                                                                 bool can_see_deleted);
// Finds the weight by the token of the older voice that it replaces.
Result<std::optional<ModelWeightForLegacyTtsInfo>, DatabaseError> get_weight_for_legacy_tts_info_with_legacy_tts_token(
    Transactor db, std::string_view legacy_tts_token, bool can_see_deleted);

// ---- changes, which do nothing if the weight doesn't exist ----

// Absent values are not changed.
struct ModelWeightChanges {
  std::optional<std::string> title;
  std::optional<std::string> description_markdown, description_rendered_html;
  std::optional<Visibility> visibility;
  std::optional<std::optional<MediaFileToken>> cover_image;  // an empty inner value removes it
  std::optional<std::string> ietf_language_tag, ietf_primary_language_subtag;
};
// Also increments the version. Fails if there is nothing to change.
Result<void> update_weights(Transactor db, const ModelWeightToken& token, const ModelWeightChanges& changes);
Result<void, DatabaseError> set_model_weight_cover_image(Transactor db, const ModelWeightToken& token,
                                                         const std::optional<MediaFileToken>& maybe_cover_image);

Result<void, DatabaseError> delete_weights_as_user(Transactor db, const ModelWeightToken& token);
Result<void, DatabaseError> delete_weights_as_mod(Transactor db, const ModelWeightToken& token);
// A weight that a moderator deleted stays deleted.
Result<void, DatabaseError> undelete_weights_as_user(Transactor db, const ModelWeightToken& token);
// Restores the weight no matter who deleted it.
Result<void, DatabaseError> undelete_weights_as_mod(Transactor db, const ModelWeightToken& token);

// ---- lists, which leave out deleted weights by default ----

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
// Returns a page by id. The order of the rows is the same on all pages, even with a reversed cursor. But if
// `cursor_is_reversed` is set without a cursor, the rows of the first page are in reverse order.
Result<std::vector<ListedModelWeight>, DatabaseError> list_available_weights(Transactor db,
                                                                             const ModelWeightFilter& filter,
                                                                             const KeysetPage& page);

struct WeightsByUserPage {
  std::vector<RetrievedModelWeight> records;
  uint64_t total_page_count;  // the number of full pages
};
// Returns a numbered page, sorted by age.
Result<WeightsByUserPage, DatabaseError> list_weights_by_creator_username(Transactor db,
                                                                          const ModelWeightFilter& filter,
                                                                          const OffsetPage& page);
// Returns only public weights, in the order of the tokens.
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
  std::string ietf_language_tag;  // "en" if unknown, like the next one
  std::string ietf_primary_language_subtag;
  Visibility creator_set_visibility;
  DateTime created_at;
  DateTime updated_at;
};
// Returns all voices, whatever their visibility. The order is unspecified.
Result<std::vector<ModelWeightForTts>, DatabaseError> list_model_weights_for_text_to_speech(Transactor db);

struct ModelWeightInfoLite {
  ModelWeightToken token;
  WeightsType weights_type;
};
// Returns all weights, including deleted ones and those whose creator no longer exists.
Result<std::vector<ModelWeightInfoLite>, DatabaseError> list_model_weight_info_lite(Transactor db);

}  // namespace mysql_queries
