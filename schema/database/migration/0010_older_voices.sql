-- Models, jobs and results of the older voice site.

CREATE TABLE tts_models (
  id                                      BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                                   VARCHAR(32) NOT NULL,
  tts_model_type                          VARCHAR(64) NOT NULL,  -- TtsModelType
  text_pipeline_type                      VARCHAR(64) NULL,
  text_preprocessing_algorithm            VARCHAR(64) NOT NULL,
  maybe_default_pretrained_vocoder        VARCHAR(64) NULL,
  maybe_custom_vocoder_token              VARCHAR(32) NULL,  -- vocoder_models.token
  use_default_mel_multiply_factor         TINYINT(1) NOT NULL DEFAULT 0,
  maybe_custom_mel_multiply_factor        DOUBLE NULL,
  creator_user_token                      VARCHAR(32) NOT NULL,
  title                                   VARCHAR(255) NOT NULL,
  description_markdown                    MEDIUMTEXT NOT NULL,
  description_rendered_html               MEDIUMTEXT NOT NULL,
  ietf_language_tag                       VARCHAR(64) NOT NULL,
  ietf_primary_language_subtag            VARCHAR(64) NOT NULL,
  is_front_page_featured                  TINYINT(1) NOT NULL DEFAULT 0,
  is_twitch_featured                      TINYINT(1) NOT NULL DEFAULT 0,
  maybe_suggested_unique_bot_command      VARCHAR(255) NULL,
  user_ratings_positive_count             INT UNSIGNED NOT NULL DEFAULT 0,
  user_ratings_negative_count             INT UNSIGNED NOT NULL DEFAULT 0,
  user_ratings_total_count                INT UNSIGNED NOT NULL DEFAULT 0,
  creator_set_visibility                  VARCHAR(64) NOT NULL,  -- Visibility
  is_public_listing_approved              TINYINT(1) NULL,
  is_locked_from_use                      TINYINT(1) NOT NULL DEFAULT 0,
  is_locked_from_user_modification        TINYINT(1) NOT NULL DEFAULT 0,
  maybe_migration_new_model_weights_token VARCHAR(32) NULL,
  private_bucket_hash                     VARCHAR(64) NOT NULL,
  creator_ip_address_creation             VARCHAR(255) NOT NULL,
  creator_ip_address_last_update          VARCHAR(255) NOT NULL,
  maybe_mod_comments                      MEDIUMTEXT NULL,
  maybe_mod_user_token                    VARCHAR(32) NULL,
  version                                 INT UNSIGNED NOT NULL DEFAULT 0,
  created_at                              DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                              DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  user_deleted_at                         DATETIME NULL,
  mod_deleted_at                          DATETIME NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  KEY creator_user_token (creator_user_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE model_categories (
  id                             BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                          VARCHAR(32) NOT NULL,
  uuid_idempotency_token         VARCHAR(255) NOT NULL,
  model_type                     VARCHAR(64) NOT NULL,  -- "tts", "w2l"
  maybe_super_category_token     VARCHAR(32) NULL,
  can_directly_have_models       TINYINT(1) NOT NULL DEFAULT 0,
  can_have_subcategories         TINYINT(1) NOT NULL DEFAULT 0,
  can_only_mods_apply            TINYINT(1) NOT NULL DEFAULT 0,
  name                           VARCHAR(255) NOT NULL,
  maybe_dropdown_name            VARCHAR(255) NULL,
  creator_user_token             VARCHAR(32) NOT NULL,
  creator_ip_address_creation    VARCHAR(255) NOT NULL,
  creator_ip_address_last_update VARCHAR(255) NOT NULL,
  is_mod_approved                TINYINT(1) NULL,  -- NULL: not reviewed
  maybe_mod_comments             MEDIUMTEXT NULL,
  maybe_mod_user_token           VARCHAR(32) NULL,
  version                        INT UNSIGNED NOT NULL DEFAULT 0,
  created_at                     DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                     DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  deleted_at                     DATETIME NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE tts_category_assignments (
  model_token                  VARCHAR(32) NOT NULL,
  category_token               VARCHAR(32) NOT NULL,
  category_addition_user_token VARCHAR(32) NULL,
  category_removal_user_token  VARCHAR(32) NULL,
  ip_address_creation          VARCHAR(255) NOT NULL,
  ip_address_last_update       VARCHAR(255) NOT NULL,
  deleted_at                   DATETIME NULL,  -- NULL while assigned
  PRIMARY KEY (model_token, category_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE trending_model_analytics (
  id            BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  model_token   VARCHAR(32) NOT NULL,
  model_type    VARCHAR(64) NOT NULL,
  window_name   VARCHAR(64) NOT NULL,  -- WindowName
  numeric_value BIGINT NOT NULL,
  PRIMARY KEY (id),
  KEY model_type_window_name_numeric_value (model_type, window_name, numeric_value)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE vocoder_models (
  id                              BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                           VARCHAR(32) NOT NULL,
  vocoder_type                    VARCHAR(64) NOT NULL,  -- VocoderType
  creator_user_token              VARCHAR(32) NOT NULL,
  title                           VARCHAR(255) NOT NULL,
  description_markdown            MEDIUMTEXT NOT NULL,
  description_rendered_html       MEDIUMTEXT NOT NULL,
  is_staff_recommended            TINYINT(1) NOT NULL DEFAULT 0,
  is_mod_disabled_from_public_use TINYINT(1) NOT NULL DEFAULT 0,
  is_mod_disabled_from_author_use TINYINT(1) NOT NULL DEFAULT 0,
  is_mod_author_editing_locked    TINYINT(1) NOT NULL DEFAULT 0,
  creator_set_visibility          VARCHAR(64) NOT NULL,  -- Visibility
  private_bucket_hash             VARCHAR(64) NOT NULL,
  creator_ip_address_creation     VARCHAR(255) NOT NULL,
  creator_ip_address_last_update  VARCHAR(255) NOT NULL,
  created_at                      DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                      DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  user_deleted_at                 DATETIME NULL,
  mod_deleted_at                  DATETIME NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE tts_model_upload_jobs (
  id                      BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                   VARCHAR(32) NOT NULL,
  status                  VARCHAR(64) NOT NULL,
  attempt_count           INT NOT NULL DEFAULT 0,
  on_success_result_token VARCHAR(32) NULL,
  created_at              DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at              DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE speech_synth_jobs (
  id                                BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                             VARCHAR(32) NOT NULL,
  uuid_idempotency_token            VARCHAR(255) NOT NULL,
  model_token                       VARCHAR(32) NOT NULL,
  raw_inference_text                MEDIUMTEXT NOT NULL,
  max_duration_seconds              INT NOT NULL,
  creator_ip_address                VARCHAR(255) NOT NULL,
  maybe_creator_user_token          VARCHAR(32) NULL,
  creator_set_visibility            VARCHAR(64) NOT NULL,  -- Visibility
  is_from_api                       TINYINT(1) NOT NULL DEFAULT 0,
  is_for_twitch                     TINYINT(1) NOT NULL DEFAULT 0,
  is_debug_request                  TINYINT(1) NOT NULL DEFAULT 0,
  status                            VARCHAR(64) NOT NULL,  -- JobStatusPlus
  priority_level                    TINYINT UNSIGNED NOT NULL DEFAULT 0,
  attempt_count                     INT NOT NULL DEFAULT 0,
  failure_reason                    VARCHAR(512) NULL,
  internal_debugging_failure_reason VARCHAR(512) NULL,
  last_assigned_worker              VARCHAR(255) NULL,
  on_success_result_token           VARCHAR(32) NULL,
  retry_at                          DATETIME NULL,  -- due when NULL or past
  created_at                        DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                        DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  KEY status_priority_level_id (status, priority_level, id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE tts_results (
  id                             BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                          VARCHAR(32) NOT NULL,
  model_token                    VARCHAR(32) NOT NULL,
  maybe_pretrained_vocoder_used  VARCHAR(64) NULL,
  raw_inference_text             MEDIUMTEXT NOT NULL,
  raw_inference_text_hash_sha2   VARCHAR(64) NOT NULL,
  normalized_inference_text      MEDIUMTEXT NOT NULL,
  maybe_creator_user_token       VARCHAR(32) NULL,
  maybe_creator_synthetic_id     BIGINT UNSIGNED NULL,
  creator_ip_address             VARCHAR(255) NOT NULL,
  creator_set_visibility         VARCHAR(64) NOT NULL,  -- Visibility
  public_bucket_wav_audio_path   VARCHAR(255) NOT NULL,
  public_bucket_spectrogram_path VARCHAR(255) NOT NULL,
  file_size_bytes                BIGINT UNSIGNED NOT NULL,
  duration_millis                BIGINT UNSIGNED NOT NULL,
  is_generated_on_prem           TINYINT(1) NOT NULL DEFAULT 0,
  generated_by_worker            VARCHAR(255) NULL,
  is_debug_request               TINYINT(1) NOT NULL DEFAULT 0,
  maybe_mod_user_token           VARCHAR(32) NULL,
  user_deleted_at                DATETIME NULL,
  mod_deleted_at                 DATETIME NULL,
  created_at                     DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                     DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  KEY created_at_model_token (created_at, model_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Counters that number the items of each user. An upsert assigns the numbers, so never add another unique key.
CREATE TABLE tts_result_synthetic_ids (
  user_token VARCHAR(32) NOT NULL,
  next_id    BIGINT UNSIGNED NOT NULL,  -- the number last handed out
  PRIMARY KEY (user_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE voice_conversion_models (
  id         BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token      VARCHAR(32) NOT NULL,
  model_type VARCHAR(64) NOT NULL,  -- VoiceConversionModelType
  title      VARCHAR(255) NOT NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE voice_conversion_results (
  id                 BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token              VARCHAR(32) NOT NULL,
  public_bucket_hash VARCHAR(64) NOT NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;
