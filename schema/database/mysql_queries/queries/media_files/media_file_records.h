#pragma once
// The records that queries return for media files. Columns that belong together form a separate struct, so that links,
// creators and counts are each created from them in one place. Fields are named after their columns
// (select_media_files.h).
#include "lib/reflect/type.h"
#include "schema/buckets/bucket_paths/bucket_paths.h"
#include "schema/database/mysql_queries/payloads/media_file_extra_info.h"
#include "schema/database/mysql_queries/payloads/prompt_inner_payload.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/enums/media_files.h"
#include "schema/public/enums/model_weights.h"

namespace mysql_queries {

using reflect::Flattened;
using reflect::IfReadable;

// All fields are absent if the creator was signed out or no longer exists. (Some lists keep the token of a user who no
// longer exists: see list_media_files.h.)
struct MediaFileCreator {
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<std::string> maybe_creator_username;
  std::optional<std::string> maybe_creator_display_name;
  std::optional<std::string> maybe_creator_gravatar_hash;
};

struct MediaFileLocation {
  std::string public_bucket_directory_hash;
  std::optional<std::string> maybe_public_bucket_prefix;
  std::optional<std::string> maybe_public_bucket_extension;
  std::optional<uint8_t> maybe_thumbnail_version;

  bucket_paths::MediaFileBucketPath bucket_path() const {
    return bucket_paths::MediaFileBucketPath::from_object_hash(public_bucket_directory_hash, maybe_public_bucket_prefix,
                                                               maybe_public_bucket_extension);
  }
};

struct MediaFileCoverImage {
  std::optional<std::string> maybe_file_cover_image_public_bucket_hash;
  std::optional<std::string> maybe_file_cover_image_public_bucket_prefix;
  std::optional<std::string> maybe_file_cover_image_public_bucket_extension;
};

// All fields are absent until the file is first rated or bookmarked.
struct MediaFileStats {
  std::optional<uint32_t> maybe_ratings_positive_count;
  std::optional<uint32_t> maybe_ratings_negative_count;
  std::optional<uint32_t> maybe_bookmark_count;
};

// The model weight with which the file was generated.
struct MediaFileModelWeight {
  std::optional<ModelWeightToken> maybe_model_weights_token;
  std::optional<std::string> maybe_model_weights_title;
  std::optional<WeightsType> maybe_model_weights_type;
  std::optional<WeightsCategory> maybe_model_weights_category;
  std::optional<std::string> maybe_model_cover_image_public_bucket_hash;
  std::optional<std::string> maybe_model_cover_image_public_bucket_prefix;
  std::optional<std::string> maybe_model_cover_image_public_bucket_extension;
  std::optional<UserToken> maybe_model_weight_creator_user_token;
  std::optional<std::string> maybe_model_weight_creator_username;
  std::optional<std::string> maybe_model_weight_creator_display_name;
  std::optional<std::string> maybe_model_weight_creator_gravatar_hash;
};

// The most detailed record of a media file. Staff can also see it as JSON.
struct MediaFile {
  MediaFileToken token;
  MediaFileClass media_class;
  MediaFileType media_type;
  std::optional<MediaFileEngineCategory> maybe_engine_category;
  std::optional<MediaFileAnimationType> maybe_animation_type;
  std::optional<std::string> maybe_mime_type;
  std::optional<BatchGenerationToken> maybe_batch_token;
  std::optional<MediaFileToken> maybe_style_transfer_source_media_file_token;
  std::optional<MediaFileToken> maybe_scene_source_media_file_token;
  std::optional<std::string> maybe_title;
  std::optional<std::string> maybe_text_transcript;
  std::optional<std::string> maybe_origin_filename;
  std::optional<uint64_t> maybe_duration_millis;
  Flattened<MediaFileCreator> creator;
  std::optional<AnonymousVisitorTrackingToken> maybe_creator_anonymous_visitor_token;
  Visibility creator_set_visibility;
  bool is_user_upload;
  bool is_intermediate_system_file;
  std::optional<PromptToken> maybe_prompt_token;
  IfReadable<PromptInnerPayload> maybe_prompt_args;
  Flattened<MediaFileCoverImage> cover_image;
  Flattened<MediaFileModelWeight> model_weight;
  IfReadable<MediaFileExtraInfo> extra_media_file_info;
  Flattened<MediaFileLocation> location;
  Flattened<MediaFileStats> stats;
  bool is_featured;
  DateTime created_at;
  DateTime updated_at;
};

// An entry of the lists that can contain other users' files.
struct MediaFileListItem {
  uint64_t id;  // for cursors
  MediaFileToken token;
  MediaFileClass media_class;
  MediaFileType media_type;
  std::optional<MediaFileEngineCategory> maybe_engine_category;
  std::optional<MediaFileAnimationType> maybe_animation_type;
  MediaFileOriginCategory origin_category;
  MediaFileOriginProductCategory origin_product_category;
  std::optional<MediaFileOriginModelType> maybe_origin_model_type;
  std::optional<std::string> maybe_origin_model_token;
  std::optional<std::string> maybe_origin_model_title;
  MediaFileCreator creator;
  MediaFileLocation location;
  MediaFileCoverImage cover_image;
  MediaFileStats stats;
  std::optional<std::string> maybe_title;
  std::optional<std::string> maybe_text_transcript;
  std::optional<PromptToken> maybe_prompt_token;
  IfReadable<PromptInnerPayload> maybe_prompt_args;
  std::optional<uint64_t> maybe_duration_millis;
  Visibility creator_set_visibility;
  bool is_user_upload;
  bool is_intermediate_system_file;
  DateTime created_at;
  DateTime updated_at;
};

// An entry of the lists in which users see their own files.
struct SessionMediaFileListItem {
  uint64_t id;  // for cursors
  MediaFileToken token;
  MediaFileClass media_class;
  std::optional<MediaFileProjectType> maybe_project_type;
  MediaFileType media_type;
  MediaFileLocation location;
  MediaFileCreator creator;
  MediaFileCoverImage cover_image;
  Visibility creator_set_visibility;
  std::optional<PromptToken> maybe_prompt_token;
  std::optional<std::string> maybe_title;
  DateTime created_at;
  DateTime updated_at;
};

// An entry of the lists by tag and by folder.
struct MediaFileListRow {
  uint64_t id;  // for cursors
  MediaFileToken token;
  MediaFileClass media_class;
  MediaFileType media_type;
  std::optional<BatchGenerationToken> maybe_batch_token;
  MediaFileLocation location;
  MediaFileCoverImage cover_image;
  Visibility creator_set_visibility;
  bool is_user_upload;
  std::optional<std::string> maybe_title;
  std::optional<PromptToken> maybe_prompt_token;
  std::optional<std::string> maybe_origin_filename;
  std::optional<uint64_t> maybe_duration_millis;
  std::optional<uint32_t> maybe_frame_width;
  std::optional<uint32_t> maybe_frame_height;
  DateTime created_at;
  DateTime updated_at;
};

// An entry of the list of a whole batch.
struct BatchMediaFile {
  MediaFileToken token;
  MediaFileClass media_class;
  MediaFileType media_type;
  std::optional<std::string> maybe_mime_type;
  MediaFileCreator creator;
  std::optional<AnonymousVisitorTrackingToken> maybe_creator_anonymous_visitor_token;
  std::optional<BatchGenerationToken> maybe_batch_token;
  std::optional<std::string> maybe_title;
  std::optional<std::string> maybe_text_transcript;
  std::optional<std::string> maybe_origin_filename;
  std::optional<uint64_t> maybe_duration_millis;
  std::optional<PromptToken> maybe_prompt_token;
  IfReadable<PromptInnerPayload> maybe_prompt_args;
  MediaFileCoverImage cover_image;
  Visibility creator_set_visibility;
  bool is_user_upload;
  bool is_intermediate_system_file;
  MediaFileLocation location;
  DateTime created_at;
  DateTime updated_at;
};

// An entry of the list of a job's files.
struct JobMediaFileRecord {
  MediaFileToken token;
  MediaFileClass media_class;
  MediaFileType media_type;
  std::optional<BatchGenerationToken> maybe_batch_token;
  std::optional<PromptToken> maybe_prompt_token;
  MediaFileLocation location;
  MediaFileCoverImage cover_image;
  std::optional<std::string> maybe_origin_filename;
  std::optional<uint64_t> maybe_duration_millis;
  DateTime created_at;
  DateTime updated_at;
};

}  // namespace mysql_queries
