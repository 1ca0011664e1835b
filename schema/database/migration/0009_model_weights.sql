-- Models and voices that users can pick.

CREATE TABLE model_weights (
  id                                 BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                              VARCHAR(32) NOT NULL,
  title                              VARCHAR(255) NOT NULL,
  weights_type                       VARCHAR(64) NOT NULL,  -- WeightsType
  weights_category                   VARCHAR(64) NOT NULL,  -- WeightsCategory
  maybe_description_markdown         MEDIUMTEXT NULL,
  maybe_description_rendered_html    MEDIUMTEXT NULL,
  maybe_ietf_language_tag            VARCHAR(64) NULL,
  maybe_ietf_primary_language_subtag VARCHAR(64) NULL,
  creator_user_token                 VARCHAR(32) NOT NULL,
  creator_ip_address                 VARCHAR(255) NOT NULL,
  creator_set_visibility             VARCHAR(64) NOT NULL,  -- Visibility
  maybe_last_update_user_token       VARCHAR(32) NULL,
  original_download_url              MEDIUMTEXT NULL,
  original_filename                  MEDIUMTEXT NULL,
  file_size_bytes                    BIGINT UNSIGNED NOT NULL,
  file_checksum_sha2                 VARCHAR(64) NOT NULL,
  public_bucket_hash                 VARCHAR(64) NOT NULL,
  maybe_public_bucket_prefix         VARCHAR(64) NULL,
  maybe_public_bucket_extension      VARCHAR(255) NULL,
  maybe_cover_image_media_file_token VARCHAR(32) NULL,
  cached_usage_count                 BIGINT UNSIGNED NOT NULL DEFAULT 0,
  maybe_migration_old_model_token    VARCHAR(32) NULL,  -- the older voice that this one replaces
  version                            INT UNSIGNED NOT NULL DEFAULT 0,
  created_at                         DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                         DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  user_deleted_at                    DATETIME NULL,
  mod_deleted_at                     DATETIME NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  KEY creator_user_token_created_at (creator_user_token, created_at),
  KEY maybe_migration_old_model_token (maybe_migration_old_model_token),
  KEY weights_type (weights_type)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Details that only voices have.
CREATE TABLE model_weights_extension_tts_details (
  model_weights_token              VARCHAR(32) NOT NULL,
  ietf_language_tag                VARCHAR(64) NULL,
  ietf_primary_language_subtag     VARCHAR(64) NULL,
  maybe_default_pretrained_vocoder VARCHAR(64) NULL,
  text_pipeline_type               VARCHAR(64) NULL,
  PRIMARY KEY (model_weights_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- How often model weights were used per day.
CREATE TABLE model_weight_usage_counts (
  token       VARCHAR(32) NOT NULL,
  on_date     DATE NOT NULL,
  usage_count BIGINT UNSIGNED NOT NULL,
  PRIMARY KEY (token, on_date)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Zero-shot voices.
CREATE TABLE zs_voices (
  id    BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token VARCHAR(32) NOT NULL,
  title VARCHAR(255) NOT NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;
