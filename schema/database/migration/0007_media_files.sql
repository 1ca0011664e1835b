-- Results and uploads, and what they were made from.

-- Every stored result and upload.
CREATE TABLE media_files (
  id                                           BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                                        VARCHAR(32) NOT NULL,
  media_class                                  VARCHAR(64) NOT NULL,  -- MediaFileClass
  media_type                                   VARCHAR(64) NOT NULL,  -- MediaFileType
  maybe_project_type                           VARCHAR(64) NULL,  -- MediaFileProjectType
  maybe_animation_type                         VARCHAR(64) NULL,  -- MediaFileAnimationType
  maybe_engine_category                        VARCHAR(64) NULL,  -- MediaFileEngineCategory
  is_user_upload                               TINYINT(1) NOT NULL DEFAULT 0,
  is_intermediate_system_file                  TINYINT(1) NOT NULL DEFAULT 0,
  origin_category                              VARCHAR(64) NOT NULL,  -- MediaFileOriginCategory
  origin_product_category                      VARCHAR(64) NOT NULL,  -- MediaFileOriginProductCategory
  maybe_origin_model_type                      VARCHAR(64) NULL,  -- MediaFileOriginModelType
  maybe_origin_model_token                     VARCHAR(32) NULL,
  maybe_origin_filename                        MEDIUMTEXT NULL,
  maybe_batch_token                            VARCHAR(32) NULL,
  maybe_source_job_token                       VARCHAR(32) NULL,
  maybe_prompt_token                           VARCHAR(32) NULL,
  maybe_mime_type                              VARCHAR(255) NULL,
  file_size_bytes                              BIGINT UNSIGNED NOT NULL,
  maybe_duration_millis                        BIGINT UNSIGNED NULL,
  maybe_audio_encoding                         VARCHAR(64) NULL,
  maybe_video_encoding                         VARCHAR(64) NULL,
  maybe_frame_width                            INT UNSIGNED NULL,
  maybe_frame_height                           INT UNSIGNED NULL,
  checksum_sha2                                VARCHAR(64) NOT NULL,  -- SHA-256, lower-case hex
  maybe_title                                  MEDIUMTEXT NULL,
  maybe_text_transcript                        MEDIUMTEXT NULL,
  maybe_style_transfer_source_media_file_token VARCHAR(32) NULL,
  maybe_scene_source_media_file_token          VARCHAR(32) NULL,
  public_bucket_directory_hash                 VARCHAR(64) NOT NULL,
  maybe_public_bucket_prefix                   VARCHAR(64) NULL,
  maybe_public_bucket_extension                VARCHAR(255) NULL,  -- with its dot
  maybe_creator_user_token                     VARCHAR(32) NULL,
  maybe_creator_anonymous_visitor_token        VARCHAR(32) NULL,
  creator_ip_address                           VARCHAR(255) NOT NULL,
  creator_set_visibility                       VARCHAR(64) NOT NULL,  -- Visibility
  maybe_creator_file_synthetic_id              BIGINT UNSIGNED NULL,
  maybe_creator_category_synthetic_id          BIGINT UNSIGNED NULL,
  extra_file_modification_info                 MEDIUMTEXT NULL,  -- JSON MediaFileExtraInfo
  maybe_generation_provider                    VARCHAR(64) NULL,  -- GenerationProvider
  platform_type                                VARCHAR(64) NULL,  -- PlatformType
  maybe_cover_image_media_file_token           VARCHAR(32) NULL,
  maybe_mod_user_token                         VARCHAR(32) NULL,
  is_generated_on_prem                         TINYINT(1) NOT NULL DEFAULT 0,
  generated_by_worker                          VARCHAR(255) NULL,
  generated_by_cluster                         VARCHAR(255) NULL,
  maybe_thumbnail_version                      TINYINT UNSIGNED NULL,  -- NULL until the previews are written
  user_deleted_at                              DATETIME NULL,
  mod_deleted_at                               DATETIME NULL,
  created_at                                   DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                                   DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  KEY idx_creator_created_at (maybe_creator_user_token, created_at, id),
  KEY fk_maybe_creator_user_token (maybe_creator_user_token, id),
  KEY maybe_creator_user_token_media_class_id (maybe_creator_user_token, media_class, id),
  KEY maybe_batch_token_created_at (maybe_batch_token, created_at),
  KEY maybe_source_job_token_id (maybe_source_job_token, id),
  KEY media_class_id (media_class, id),
  KEY maybe_thumbnail_version_media_class_id (maybe_thumbnail_version, media_class, id),
  KEY media_type_id (media_type, id),
  KEY maybe_engine_category_id (maybe_engine_category, id),
  KEY created_at_maybe_origin_model_token (created_at, maybe_origin_model_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Older raw uploads.
CREATE TABLE media_uploads (
  id                                    BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                                 VARCHAR(32) NOT NULL,
  uuid_idempotency_token                VARCHAR(255) NOT NULL,
  media_type                            VARCHAR(64) NOT NULL,  -- MediaUploadType
  media_source                          VARCHAR(64) NOT NULL,  -- MediaUploadSource
  maybe_original_filename               MEDIUMTEXT NULL,
  original_file_size_bytes              BIGINT UNSIGNED NOT NULL,
  original_duration_millis              BIGINT UNSIGNED NOT NULL DEFAULT 0,
  maybe_original_mime_type              VARCHAR(255) NULL,
  maybe_original_audio_encoding         VARCHAR(64) NULL,
  maybe_original_video_encoding         VARCHAR(64) NULL,
  maybe_original_frame_width            INT UNSIGNED NULL,
  maybe_original_frame_height           INT UNSIGNED NULL,
  checksum_sha2                         VARCHAR(64) NOT NULL,
  public_bucket_directory_hash          VARCHAR(64) NOT NULL,
  maybe_extra_file_modification_info    MEDIUMTEXT NULL,  -- JSON
  maybe_creator_user_token              VARCHAR(32) NULL,
  maybe_creator_synthetic_id            BIGINT UNSIGNED NULL,
  maybe_creator_anonymous_visitor_token VARCHAR(32) NULL,
  creator_ip_address                    VARCHAR(255) NOT NULL,
  creator_set_visibility                VARCHAR(64) NOT NULL,  -- Visibility
  user_deleted_at                       DATETIME NULL,
  mod_deleted_at                        DATETIME NULL,
  created_at                            DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                            DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY uuid_idempotency_token (uuid_idempotency_token),
  KEY maybe_creator_user_token_media_type_id (maybe_creator_user_token, media_type, id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Counters that number the items of each user and kind. An upsert assigns the numbers, so never add another unique key.
CREATE TABLE generic_synthetic_ids (
  user_token  VARCHAR(32) NOT NULL,
  id_category VARCHAR(64) NOT NULL,  -- IdCategory
  next_id     BIGINT UNSIGNED NOT NULL,  -- the number last handed out
  PRIMARY KEY (user_token, id_category)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- The same for media_uploads.
CREATE TABLE media_upload_synthetic_ids (
  user_token VARCHAR(32) NOT NULL,
  next_id    BIGINT UNSIGNED NOT NULL,  -- the number last handed out
  PRIMARY KEY (user_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Prompts for models.
CREATE TABLE prompts (
  id                        BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                     VARCHAR(32) NOT NULL,
  prompt_type               VARCHAR(64) NOT NULL,  -- PromptType
  maybe_creator_user_token  VARCHAR(32) NULL,
  maybe_model_type          VARCHAR(64) NULL,  -- CommonModelType
  maybe_generation_provider VARCHAR(64) NULL,  -- GenerationProvider
  maybe_positive_prompt     MEDIUMTEXT NULL,
  maybe_negative_prompt     MEDIUMTEXT NULL,
  maybe_generation_mode     VARCHAR(64) NULL,  -- CommonGenerationMode
  maybe_aspect_ratio        VARCHAR(64) NULL,  -- CommonAspectRatio
  maybe_resolution          VARCHAR(64) NULL,  -- CommonResolution
  maybe_bitrate             VARCHAR(64) NULL,  -- CommonBitrate
  maybe_batch_count         TINYINT UNSIGNED NULL,
  maybe_generate_audio      TINYINT(1) NULL,
  maybe_duration_seconds    INT UNSIGNED NULL,
  maybe_other_args          MEDIUMTEXT NULL,  -- JSON PromptInnerPayload
  creator_ip_address        VARCHAR(255) NOT NULL,
  created_at                DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- The input files of a prompt, in order. A file may be listed twice.
CREATE TABLE prompt_context_items (
  id                    BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  prompt_token          VARCHAR(32) NOT NULL,
  media_token           VARCHAR(32) NOT NULL,
  context_semantic_type VARCHAR(64) NOT NULL,  -- PromptContextSemanticType
  PRIMARY KEY (id),
  KEY prompt_token_id (prompt_token, id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Characters for video prompts, made by the partner site.
CREATE TABLE characters (
  id                                BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                             VARCHAR(32) NOT NULL,
  character_type                    VARCHAR(64) NOT NULL,  -- CharacterType
  is_active                         TINYINT(1) NOT NULL DEFAULT 0,
  character_name                    VARCHAR(255) NULL,
  maybe_description                 VARCHAR(512) NULL,
  maybe_avatar_media_token          VARCHAR(32) NULL,
  maybe_full_image_media_token      VARCHAR(32) NULL,
  maybe_original_upload_media_token VARCHAR(32) NULL,
  maybe_creator_user_token          VARCHAR(32) NULL,
  creator_ip_address                VARCHAR(255) NOT NULL,
  vezero_character_id               VARCHAR(255) NULL,
  vezero_character_name             VARCHAR(255) NULL,
  maybe_vezero_asset_id             VARCHAR(255) NULL,
  maybe_generic_inference_job_token VARCHAR(32) NULL,
  deleted_at                        DATETIME NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  KEY maybe_creator_user_token_id (maybe_creator_user_token, id),
  KEY vezero_character_id (vezero_character_id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Videos that were uploaded to find out which model made them, one row per content.
CREATE TABLE uploaded_videos (
  id                          BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                       VARCHAR(32) NOT NULL,
  sha1_checksum               VARCHAR(64) NOT NULL,  -- Crockford base 32
  filesize_bytes              BIGINT UNSIGNED NOT NULL,
  maybe_filename              MEDIUMTEXT NULL,
  maybe_width                 INT UNSIGNED NULL,
  maybe_height                INT UNSIGNED NULL,
  maybe_resolution            VARCHAR(64) NULL,
  maybe_detected_model_family VARCHAR(64) NULL,  -- UploadedVideoDetectedModelFamily
  maybe_detected_model_type   VARCHAR(64) NULL,  -- UploadedVideoDetectedModelType
  maybe_report                MEDIUMTEXT NULL,
  upload_ip_address           VARCHAR(255) NOT NULL,
  maybe_updated_ip_address    VARCHAR(255) NULL,
  version                     INT UNSIGNED NOT NULL DEFAULT 0,
  created_at                  DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY sha1_checksum (sha1_checksum)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Notes by visitors about an uploaded video.
CREATE TABLE uploaded_video_notes (
  id                              BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                           VARCHAR(32) NOT NULL,
  uploaded_video_token            VARCHAR(255) NOT NULL,
  maybe_filename                  MEDIUMTEXT NULL,
  maybe_reported_model_type       VARCHAR(64) NULL,  -- UploadedVideoNoteReportedModelType
  maybe_reported_model_name       MEDIUMTEXT NULL,
  maybe_website                   VARCHAR(64) NULL,  -- UploadedVideoNoteReportedWebsite
  maybe_other_website             MEDIUMTEXT NULL,
  maybe_comments                  MEDIUMTEXT NULL,
  maybe_email_address             MEDIUMTEXT NULL,
  can_share_report                TINYINT(1) NOT NULL DEFAULT 0,
  was_scammed                     TINYINT(1) NOT NULL DEFAULT 0,
  comment_create_ip_address       VARCHAR(255) NOT NULL,
  maybe_comment_update_ip_address VARCHAR(255) NULL,
  version                         INT UNSIGNED NOT NULL DEFAULT 0,
  created_at                      DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;
