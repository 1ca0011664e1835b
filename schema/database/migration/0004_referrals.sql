-- Referrals between users, and the pages from which visitors came.

CREATE TABLE user_referral_codes (
  id               BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token            VARCHAR(32) NOT NULL,
  code             VARCHAR(32) NOT NULL,
  code_lowercase   VARCHAR(64) NOT NULL,  -- a deleted code gets a suffix, which frees it
  owner_user_token VARCHAR(32) NOT NULL,
  created_at       DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at       DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  deleted_at       DATETIME NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY code_lowercase (code_lowercase),
  KEY owner_user_token_created_at (owner_user_token, created_at)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE user_referrals (
  id                        BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  invited_user_token        VARCHAR(32) NOT NULL,
  referrer_user_token       VARCHAR(32) NOT NULL,
  maybe_referral_code_token VARCHAR(32) NULL,
  maybe_referral_url        MEDIUMTEXT NULL,
  maybe_landing_url         MEDIUMTEXT NULL,
  created_at                DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  KEY referrer_user_token_id (referrer_user_token, id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Pages from which visitors came.
CREATE TABLE web_referrals (
  id                      BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  url                     VARCHAR(255) NOT NULL,
  domain                  MEDIUMTEXT NULL,
  utm_source              VARCHAR(255) NULL,
  utm_medium              VARCHAR(255) NULL,
  utm_campaign            VARCHAR(255) NULL,
  ip_address              VARCHAR(255) NOT NULL,
  anonymous_visitor_token VARCHAR(32) NOT NULL,
  created_at              DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;
