-- Logs of what staff, users and client applications did.

-- The log of what users and staff did to entities.
CREATE TABLE audit_logs (
  id                                  BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                               VARCHAR(32) NOT NULL,
  entity_type                         VARCHAR(64) NOT NULL,  -- AuditLogEntityType
  entity_token                        VARCHAR(32) NOT NULL,
  entity_action                       VARCHAR(64) NOT NULL,  -- AuditLogEntityAction
  maybe_actor_user_token              VARCHAR(32) NULL,
  maybe_actor_anonymous_visitor_token VARCHAR(32) NULL,
  is_actor_moderator                  TINYINT(1) NOT NULL DEFAULT 0,
  actor_ip_address                    VARCHAR(255) NOT NULL,
  created_at                          DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE staff_audit_logs (
  id                 BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token              VARCHAR(32) NOT NULL,
  audit_action       VARCHAR(64) NOT NULL,  -- StaffAuditAction
  maybe_entity_type  VARCHAR(64) NULL,  -- StaffAuditEntityType
  maybe_entity_token VARCHAR(32) NULL,
  staff_user_token   VARCHAR(32) NOT NULL,
  staff_ip_address   VARCHAR(255) NOT NULL,
  created_at         DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Requests, responses of providers, and failures, for staff.
CREATE TABLE debug_logs (
  id                       BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  event_token              VARCHAR(32) NOT NULL,  -- shared by all rows of one event
  debug_log_type           VARCHAR(64) NOT NULL,  -- DebugLogType
  maybe_log_level          VARCHAR(64) NULL,  -- DebugLogLevel
  maybe_creator_user_token VARCHAR(32) NULL,
  maybe_ip_address         VARCHAR(255) NULL,
  maybe_url                VARCHAR(255) NULL,
  message                  MEDIUMTEXT NOT NULL,
  created_at               DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  KEY event_token_id (event_token, id),
  KEY maybe_creator_user_token_id (maybe_creator_user_token, id),
  KEY maybe_log_level_id (maybe_log_level, id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Public event feed.
CREATE TABLE firehose_entries (
  id                         BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                      VARCHAR(32) NOT NULL,
  event_type                 VARCHAR(64) NOT NULL,  -- FirehoseEventType
  maybe_target_user_token    VARCHAR(32) NULL,
  maybe_target_entity_token  VARCHAR(32) NULL,
  maybe_created_entity_token VARCHAR(32) NULL,
  created_at                 DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                 DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Last known application and activity of a user.
CREATE TABLE analytics_app_active_users (
  user_token               VARCHAR(32) NOT NULL,
  app_namespace            VARCHAR(64) NOT NULL,  -- PaymentsNamespace
  app_version              MEDIUMTEXT NULL,
  os_platform              MEDIUMTEXT NULL,
  os_version               MEDIUMTEXT NULL,
  session_duration_seconds BIGINT UNSIGNED NULL,
  ip_address               VARCHAR(255) NOT NULL,
  measurement_count        INT UNSIGNED NOT NULL DEFAULT 0,
  first_active_at          DATETIME NOT NULL,
  last_active_at           DATETIME NOT NULL,
  PRIMARY KEY (user_token, app_namespace)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Counters of one session of a client application, replaced by each of its reports.
CREATE TABLE analytics_app_sessions (
  session_token            VARCHAR(255) NOT NULL,
  app_namespace            VARCHAR(64) NOT NULL,  -- PaymentsNamespace
  user_token               VARCHAR(32) NOT NULL,
  app_version              MEDIUMTEXT NULL,
  os_platform              MEDIUMTEXT NULL,
  os_version               MEDIUMTEXT NULL,
  session_duration_seconds BIGINT UNSIGNED NULL,
  ip_address               VARCHAR(255) NOT NULL,
  measurement_count        INT UNSIGNED NOT NULL DEFAULT 0,
  total_generation_count   SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  image_generation_count   SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  video_generation_count   SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  object_generation_count  SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  text_to_image_count      SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  image_to_image_count     SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  text_to_video_count      SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  image_to_video_count     SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  text_to_object_count     SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  image_to_object_count    SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  image_page_prompt_count  SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  video_page_prompt_count  SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  edit_page_prompt_count   SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  stage_page_prompt_count  SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  object_page_prompt_count SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  other_page_prompt_count  SMALLINT UNSIGNED NOT NULL DEFAULT 0,
  first_active_at          DATETIME NOT NULL,
  last_active_at           DATETIME NOT NULL,
  PRIMARY KEY (session_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE unsubscribe_reason (
  id              BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  user_token      VARCHAR(32) NOT NULL,
  feedback_reason MEDIUMTEXT NOT NULL,
  ip_address      VARCHAR(255) NOT NULL,
  created_at      DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;
