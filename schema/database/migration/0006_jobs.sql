-- Queues of work for the workers.

-- Generation jobs of all providers and their results.
CREATE TABLE generic_inference_jobs (
  id                                        BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                                     VARCHAR(32) NOT NULL,
  uuid_idempotency_token                    VARCHAR(255) NOT NULL,  -- the client's text, with a suffix for further rows
  job_type                                  VARCHAR(64) NULL,  -- InferenceJobType
  maybe_external_third_party                VARCHAR(64) NULL,  -- InferenceJobExternalThirdParty
  maybe_external_third_party_id             VARCHAR(255) NULL,  -- the provider's id of the request
  product_category                          VARCHAR(64) NULL,  -- InferenceJobProductCategory
  inference_category                        VARCHAR(64) NOT NULL,  -- InferenceCategory
  maybe_model_type                          VARCHAR(64) NULL,  -- InferenceModelType
  maybe_model_token                         VARCHAR(32) NULL,
  maybe_input_source_token                  VARCHAR(32) NULL,
  maybe_input_source_token_type             VARCHAR(64) NULL,  -- InferenceInputSourceTokenType
  maybe_download_url                        MEDIUMTEXT NULL,
  maybe_cover_image_media_file_token        VARCHAR(32) NULL,
  maybe_prompt_token                        VARCHAR(32) NULL,
  maybe_wallet_ledger_entry_token           VARCHAR(32) NULL,  -- the charge; jobs of one request may share it
  maybe_raw_inference_text                  MEDIUMTEXT NULL,
  maybe_inference_args                      MEDIUMTEXT NULL,  -- JSON GenericInferenceArgs
  maybe_creator_user_token                  VARCHAR(32) NULL,
  maybe_creator_anonymous_visitor_token     VARCHAR(32) NULL,
  creator_ip_address                        VARCHAR(255) NOT NULL,
  creator_set_visibility                    VARCHAR(64) NOT NULL,  -- Visibility
  platform_type                             VARCHAR(64) NULL,  -- PlatformType
  maybe_external_third_party_cost_credits   INT UNSIGNED NULL,
  maybe_external_third_party_cost_usd_cents INT UNSIGNED NULL,
  maybe_system_cost_credits                 INT UNSIGNED NULL,
  maybe_system_cost_usd_cents               INT UNSIGNED NULL,
  priority_level                            TINYINT UNSIGNED NOT NULL DEFAULT 0,
  is_keepalive_required                     TINYINT(1) NOT NULL DEFAULT 0,
  max_duration_seconds                      INT NOT NULL DEFAULT 0,
  is_debug_request                          TINYINT(1) NOT NULL DEFAULT 0,
  maybe_routing_tag                         VARCHAR(64) NULL,
  maybe_debug_log_event_token               VARCHAR(32) NULL,
  frontend_failure_category                 VARCHAR(64) NULL,  -- FrontendFailureCategory
  failure_reason                            VARCHAR(512) NULL,
  internal_debugging_failure_reason         VARCHAR(512) NULL,
  status                                    VARCHAR(64) NOT NULL,  -- JobStatusPlus
  attempt_count                             SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  on_success_result_entity_type             VARCHAR(64) NULL,  -- InferenceResultType
  on_success_result_entity_token            VARCHAR(32) NULL,
  on_success_result_batch_token             VARCHAR(32) NULL,
  success_execution_millis                  INT UNSIGNED NULL,
  success_inference_execution_millis        INT UNSIGNED NULL,
  assigned_worker                           VARCHAR(255) NULL,
  last_assigned_worker                      VARCHAR(255) NULL,
  assigned_cluster                          VARCHAR(255) NULL,
  first_started_at                          DATETIME NULL,
  retry_at                                  DATETIME NULL,
  successfully_completed_at                 DATETIME NULL,
  is_dismissed_by_user                      TINYINT(1) NOT NULL DEFAULT 0,
  created_at                                DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                                DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY uuid_idempotency_token (uuid_idempotency_token),
  KEY maybe_external_third_party_maybe_external_third_party_id
    (maybe_external_third_party, maybe_external_third_party_id),
  KEY maybe_external_third_party_status (maybe_external_third_party, status),
  KEY job_type_status_id (job_type, status, id),
  KEY status_created_at (status, created_at),
  KEY maybe_creator_user_token_created_at (maybe_creator_user_token, created_at),
  KEY maybe_creator_anonymous_visitor_token_created_at (maybe_creator_anonymous_visitor_token, created_at)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Model files that a worker outside this system downloads.
CREATE TABLE generic_download_jobs (
  id                                 BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                              VARCHAR(32) NOT NULL,
  uuid_idempotency_token             VARCHAR(255) NOT NULL,
  download_type                      VARCHAR(64) NOT NULL,  -- GenericDownloadType
  download_url                       MEDIUMTEXT NOT NULL,
  title                              VARCHAR(255) NOT NULL,
  creator_user_token                 VARCHAR(32) NOT NULL,
  creator_ip_address                 VARCHAR(255) NOT NULL,
  creator_set_visibility             VARCHAR(64) NOT NULL,  -- Visibility
  status                             VARCHAR(64) NOT NULL,
  attempt_count                      INT NOT NULL DEFAULT 0,
  on_success_downloaded_entity_token VARCHAR(32) NULL,
  on_success_downloaded_entity_type  VARCHAR(64) NULL,
  created_at                         DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                         DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY uuid_idempotency_token (uuid_idempotency_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- E-mails to be sent.
CREATE TABLE mail_dispatch_jobs (
  id                                    BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                                 VARCHAR(32) NOT NULL,
  uuid_idempotency_token                VARCHAR(255) NOT NULL,
  destination_email_address             VARCHAR(255) NOT NULL,
  maybe_destination_user_token          VARCHAR(32) NULL,
  email_category                        VARCHAR(64) NOT NULL,  -- EmailCategory
  maybe_email_args                      MEDIUMTEXT NULL,  -- JSON MailDispatchJobArgs
  ietf_language_tag                     VARCHAR(64) NOT NULL,
  ietf_primary_language_subtag          VARCHAR(64) NOT NULL,
  maybe_creator_user_token              VARCHAR(32) NULL,
  maybe_creator_anonymous_visitor_token VARCHAR(32) NULL,
  maybe_creator_ip_address              VARCHAR(255) NOT NULL,
  priority_level                        TINYINT UNSIGNED NOT NULL DEFAULT 0,
  is_debug_request                      TINYINT(1) NOT NULL DEFAULT 0,
  maybe_routing_tag                     VARCHAR(64) NULL,
  status                                VARCHAR(64) NOT NULL,  -- JobStatusPlus
  attempt_count                         SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  internal_debugging_failure_reason     VARCHAR(512) NULL,
  assigned_worker                       VARCHAR(255) NULL,
  assigned_cluster                      VARCHAR(255) NULL,
  first_started_at                      DATETIME NULL,
  retry_at                              DATETIME NULL,  -- due when NULL or past
  successfully_completed_at             DATETIME NULL,
  created_at                            DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                            DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  KEY status_priority_level_id (status, priority_level, id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;
