-- Keys, tokens and bans that decide who may call the server.

-- Revoked keys keep their rows.
CREATE TABLE api_keys (
  id                  BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token               VARCHAR(32) NOT NULL,
  api_key             VARCHAR(64) NOT NULL,  -- SHA-256 of the key, lower-case hex
  api_key_prefix      VARCHAR(32) NOT NULL,  -- start of the key, for the list
  name                VARCHAR(255) NOT NULL,
  maybe_description   VARCHAR(512) NULL,
  owner_user_token    VARCHAR(32) NOT NULL,
  ip_address_creation VARCHAR(255) NOT NULL,
  ip_address_update   VARCHAR(255) NOT NULL,
  created_at          DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at          DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  maybe_deleted_at    DATETIME NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY api_key (api_key),
  KEY owner_user_token_id (owner_user_token, id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Tokens of the older voice site. Their owner can see them, but they give access to nothing.
CREATE TABLE api_tokens (
  id                      BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  internal_token          VARCHAR(32) NOT NULL,
  api_token               VARCHAR(32) NOT NULL,
  user_token              VARCHAR(32) NOT NULL,
  uuid_idempotency_token  VARCHAR(255) NOT NULL,
  maybe_short_description VARCHAR(255) NULL,
  ip_address_creation     VARCHAR(255) NOT NULL,
  ip_address_last_update  VARCHAR(255) NOT NULL,
  created_at              DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at              DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  deleted_at              DATETIME NULL,
  PRIMARY KEY (id),
  UNIQUE KEY internal_token (internal_token),
  UNIQUE KEY api_token (api_token),
  KEY user_token_created_at (user_token, created_at)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Sessions of MCP clients. Ended sessions keep their rows.
CREATE TABLE mcp_sessions (
  id                       BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                    VARCHAR(32) NOT NULL,
  private_session_token    VARCHAR(64) NOT NULL,  -- SHA-256 of the token, lower-case hex
  private_refresh_token    VARCHAR(64) NOT NULL,  -- SHA-256 of the token, lower-case hex
  user_token               VARCHAR(32) NOT NULL,
  maybe_mcp_client_name    VARCHAR(255) NULL,
  maybe_mcp_client_version VARCHAR(255) NULL,
  maybe_mcp_client_vendor  VARCHAR(255) NULL,
  ip_address_creation      VARCHAR(255) NOT NULL,
  ip_address_update        VARCHAR(255) NOT NULL,
  expires_at               DATETIME NOT NULL,
  created_at               DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at               DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  maybe_deleted_at         DATETIME NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY private_session_token (private_session_token),
  KEY user_token_id (user_token, id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Codes that give access to the studio.
CREATE TABLE beta_keys (
  id                        BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                     VARCHAR(32) NOT NULL,
  product                   VARCHAR(64) NOT NULL,  -- BetaKeyProduct
  key_value                 VARCHAR(32) NOT NULL,  -- the code
  creator_user_token        VARCHAR(32) NOT NULL,
  maybe_referrer_user_token VARCHAR(32) NULL,
  maybe_redeemer_user_token VARCHAR(32) NULL,
  is_distributed            TINYINT(1) NOT NULL DEFAULT 0,
  maybe_notes               MEDIUMTEXT NULL,
  created_at                DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  maybe_redeemed_at         DATETIME NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY key_value (key_value),
  KEY maybe_referrer_user_token_id (maybe_referrer_user_token, id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE ip_address_bans (
  ip_address              VARCHAR(255) NOT NULL,
  maybe_target_user_token VARCHAR(255) NULL,
  mod_user_token          VARCHAR(32) NOT NULL,
  mod_notes               MEDIUMTEXT NOT NULL,
  expires_at              DATETIME NULL,
  deleted_at              DATETIME NULL,  -- NULL while the ban is active
  created_at              DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at              DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (ip_address)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Idempotency tokens that clients have used for a request. They can never be used again.
CREATE TABLE idempotency_tokens (
  idempotency_value VARCHAR(255) NOT NULL,
  created_at        DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (idempotency_value)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;
