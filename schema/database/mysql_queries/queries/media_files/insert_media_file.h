#pragma once
// Inserts rows into media_files. Store the file under a new MediaFileBucketPath first, then insert its row.
#include "lib/mysql/mysql.h"
#include "schema/buckets/bucket_paths/bucket_paths.h"
#include "schema/database/mysql_queries/payloads/media_file_extra_info.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/enums/jobs.h"
#include "schema/public/enums/media_files.h"
#include "schema/public/enums/models.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct InsertMediaFileGenericArgs {
  // These three are required: the insert fails without them.
  std::optional<MediaFileType> media_type;
  std::optional<MediaFileOriginCategory> origin_category;
  std::optional<std::string> checksum_sha2;  // in lower-case hex

  MediaFileClass media_class = MediaFileClass::Unknown;
  std::optional<MediaFileProjectType> maybe_project_type;
  std::optional<MediaFileAnimationType> maybe_animation_type;
  std::optional<MediaFileEngineCategory> maybe_engine_category;
  // If this is set, `is_user_upload` is ignored, because a generated file is not an upload. If the provider is a third
  // party, `origin_category` is ignored, too, and stored as "inference3rd".
  std::optional<GenerationProvider> maybe_generation_provider;
  bool is_user_upload = false;
  bool is_intermediate_system_file = false;  // not shown in the user's library
  MediaFileOriginProductCategory origin_product_category = MediaFileOriginProductCategory::Unknown;
  std::optional<MediaFileOriginModelType> maybe_origin_model_type;
  std::optional<std::string> maybe_origin_model_token;
  std::optional<std::string> maybe_origin_filename;
  std::optional<BatchGenerationToken> maybe_batch_token;
  std::optional<InferenceJobToken> maybe_source_job_token;
  std::optional<PromptToken> maybe_prompt_token;
  std::optional<std::string> maybe_mime_type;
  uint64_t file_size_bytes = 0;
  std::optional<uint64_t> maybe_duration_millis;
  std::optional<uint64_t> maybe_measured_millis;  // a video's length, which service/media_storage always sets itself
  std::optional<std::string> maybe_audio_encoding;
  std::optional<std::string> maybe_video_encoding;
  std::optional<uint32_t> maybe_frame_width;
  std::optional<uint32_t> maybe_frame_height;
  std::optional<std::string> maybe_title;
  std::optional<std::string> maybe_text_transcript;
  std::optional<MediaFileToken> maybe_scene_source_media_file_token;
  std::optional<MediaFileToken> maybe_cover_image_media_file_token;
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<AnonymousVisitorTrackingToken> maybe_creator_anonymous_visitor_token;
  std::string creator_ip_address = "127.0.0.1";
  Visibility creator_set_visibility = Visibility::Public;
  std::optional<PlatformType> platform_type;
  std::optional<MediaFileExtraInfo> extra_file_modification_info;
  std::optional<UserToken> maybe_mod_user_token;
  bool is_generated_on_prem = false;
  std::optional<std::string> generated_by_worker;
  std::optional<std::string> generated_by_cluster;
};

struct InsertedMediaFile {
  MediaFileToken token;
  uint64_t id;
};

// Assigns two numbers to the file: one among all files of its creator, and one among those of the category
// `numbered_as`. A file without a category or a signed-in creator has no numbers.
Result<InsertedMediaFile> insert_media_file_generic(const mysql::Pool& pool,
                                                    const bucket_paths::MediaFileBucketPath& path,
                                                    InsertMediaFileGenericArgs file,
                                                    std::optional<IdCategory> numbered_as = IdCategory::FileUpload);
Result<InsertedMediaFile> insert_media_file_generic(mysql::Transaction& transaction,
                                                    const bucket_paths::MediaFileBucketPath& path,
                                                    InsertMediaFileGenericArgs file,
                                                    std::optional<IdCategory> numbered_as = IdCategory::FileUpload);

enum class FileUploadOrigin : uint8_t { Inference3rd, Upload, DeviceApi, Studio, OtherUpload };
// Inserts a file that a user has uploaded. If it has a generation provider, it is stored neither as an upload nor as an
// intermediate file.
Result<InsertedMediaFile> insert_media_file_from_file_upload(const mysql::Pool& pool,
                                                             const bucket_paths::MediaFileBucketPath& path,
                                                             FileUploadOrigin upload_origin,
                                                             InsertMediaFileGenericArgs file);

}  // namespace mysql_queries
