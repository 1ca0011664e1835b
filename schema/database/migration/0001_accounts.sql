-- Accounts, their roles and the ways to sign in.

-- User names and addresses are compared without regard to letter case, but with accents. MariaDB and MySQL have
-- different names for this collation.
CREATE TABLE users (
  id                              BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                           VARCHAR(32) NOT NULL,
  username                        VARCHAR(255) NOT NULL
    /*M!101000 COLLATE utf8mb4_uca1400_as_ci */ /*!80000 COLLATE utf8mb4_0900_as_ci */,  -- stored lower-case
  display_name                    VARCHAR(255) NOT NULL,
  email_address                   VARCHAR(255) NOT NULL
    /*M!101000 COLLATE utf8mb4_uca1400_as_ci */ /*!80000 COLLATE utf8mb4_0900_as_ci */,  -- stored lower-case
  email_gravatar_hash             VARCHAR(64) NOT NULL,  -- MD5, lower-case hex
  email_confirmed                 TINYINT(1) NOT NULL DEFAULT 0,
  email_confirmed_by_google       TINYINT(1) NOT NULL DEFAULT 0,
  email_is_synthetic              TINYINT(1) NOT NULL DEFAULT 0,
  username_is_generated           TINYINT(1) NOT NULL DEFAULT 0,
  username_is_not_customized      TINYINT(1) NOT NULL DEFAULT 0,
  is_temporary                    TINYINT(1) NOT NULL DEFAULT 0,
  is_without_password             TINYINT(1) NOT NULL DEFAULT 0,
  was_eagerly_provisioned         TINYINT(1) NOT NULL DEFAULT 0,
  password_hash                   VARCHAR(255) NOT NULL,  -- bcrypt, or "*" without a password
  password_version                INT UNSIGNED NOT NULL DEFAULT 0,  -- raised by a new password or address
  profile_markdown                MEDIUMTEXT NOT NULL,
  profile_rendered_html           MEDIUMTEXT NOT NULL,
  user_role_slug                  VARCHAR(64) NOT NULL,  -- user_roles.slug
  is_banned                       TINYINT(1) NOT NULL DEFAULT 0,
  can_access_studio               TINYINT(1) NOT NULL DEFAULT 0,
  maybe_feature_flags             VARCHAR(255) NULL,  -- UserFeatureFlag, joined by commas
  disable_gravatar                TINYINT(1) NOT NULL DEFAULT 0,
  auto_play_audio_preference      TINYINT(1) NULL,
  auto_play_video_preference      TINYINT(1) NULL,
  preferred_tts_result_visibility VARCHAR(64) NOT NULL DEFAULT 'public',  -- Visibility
  preferred_w2l_result_visibility VARCHAR(64) NOT NULL DEFAULT 'public',  -- Visibility
  maybe_stripe_customer_id        VARCHAR(255) NULL,  -- of the voice site only
  maybe_loyalty_program_key       VARCHAR(255) NULL,
  maybe_avatar_media_file_token   VARCHAR(32) NULL,
  discord_username                VARCHAR(255) NULL,
  twitch_username                 VARCHAR(255) NULL,
  twitter_username                VARCHAR(255) NULL,
  patreon_username                VARCHAR(255) NULL,
  github_username                 VARCHAR(255) NULL,
  cashapp_username                VARCHAR(255) NULL,
  website_url                     VARCHAR(255) NULL,
  maybe_mod_comments              MEDIUMTEXT NULL,
  maybe_mod_user_token            VARCHAR(32) NULL,
  ip_address_creation             VARCHAR(255) NOT NULL,
  ip_address_last_login           VARCHAR(255) NOT NULL,
  ip_address_last_update          VARCHAR(255) NOT NULL,
  maybe_source                    VARCHAR(64) NULL,  -- UserSignupSource
  maybe_signup_method             VARCHAR(64) NULL,  -- UserSignupMethod
  maybe_referral_url              VARCHAR(255) NULL,
  maybe_landing_url               VARCHAR(255) NULL,
  maybe_referral_partner          VARCHAR(255) NULL,
  maybe_referral_user_token       VARCHAR(32) NULL,
  version                         INT UNSIGNED NOT NULL DEFAULT 0,
  created_at                      DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                      DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  user_deleted_at                 DATETIME NULL,
  mod_deleted_at                  DATETIME NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY username (username),
  UNIQUE KEY email_address (email_address),
  KEY user_role_slug (user_role_slug)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- The permissions of each role (users.user_role_slug). The server never inserts rows here.
CREATE TABLE user_roles (
  slug                                 VARCHAR(64) NOT NULL,
  name                                 VARCHAR(255) NOT NULL,
  can_use_tts                          TINYINT(1) NOT NULL DEFAULT 0,
  can_use_w2l                          TINYINT(1) NOT NULL DEFAULT 0,
  can_delete_own_tts_results           TINYINT(1) NOT NULL DEFAULT 0,
  can_delete_own_w2l_results           TINYINT(1) NOT NULL DEFAULT 0,
  can_delete_own_account               TINYINT(1) NOT NULL DEFAULT 0,
  can_upload_tts_models                TINYINT(1) NOT NULL DEFAULT 0,
  can_upload_w2l_templates             TINYINT(1) NOT NULL DEFAULT 0,
  can_delete_own_tts_models            TINYINT(1) NOT NULL DEFAULT 0,
  can_delete_own_w2l_templates         TINYINT(1) NOT NULL DEFAULT 0,
  can_approve_w2l_templates            TINYINT(1) NOT NULL DEFAULT 0,
  can_edit_other_users_profiles        TINYINT(1) NOT NULL DEFAULT 0,
  can_edit_other_users_tts_models      TINYINT(1) NOT NULL DEFAULT 0,
  can_edit_other_users_w2l_templates   TINYINT(1) NOT NULL DEFAULT 0,
  can_delete_other_users_tts_models    TINYINT(1) NOT NULL DEFAULT 0,
  can_delete_other_users_tts_results   TINYINT(1) NOT NULL DEFAULT 0,
  can_delete_other_users_w2l_templates TINYINT(1) NOT NULL DEFAULT 0,
  can_delete_other_users_w2l_results   TINYINT(1) NOT NULL DEFAULT 0,
  can_ban_users                        TINYINT(1) NOT NULL DEFAULT 0,
  can_delete_users                     TINYINT(1) NOT NULL DEFAULT 0,
  created_at                           DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                           DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (slug)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE user_sessions (
  id                             BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                          VARCHAR(32) NOT NULL,
  user_token                     VARCHAR(32) NOT NULL,
  ip_address_creation            VARCHAR(255) NOT NULL,
  maybe_creation_type            VARCHAR(64) NULL,  -- UserWebSessionCreationType
  maybe_impersonation_user_token VARCHAR(32) NULL,  -- the staff member
  expires_at                     DATETIME NOT NULL,
  deleted_at                     DATETIME NULL,
  created_at                     DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  KEY user_token (user_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Google identities and the accounts they belong to.
CREATE TABLE google_sign_in_accounts (
  id                  BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token               VARCHAR(32) NOT NULL,
  subject             VARCHAR(255) NOT NULL,  -- Google's account id
  maybe_user_token    VARCHAR(32) NULL,
  email_address       VARCHAR(255) NULL,  -- as Google sends it; look accounts up in users
  is_email_verified   TINYINT(1) NOT NULL DEFAULT 0,
  maybe_locale        VARCHAR(255) NULL,
  maybe_name          VARCHAR(255) NULL,
  maybe_given_name    VARCHAR(255) NULL,
  maybe_family_name   VARCHAR(255) NULL,
  ip_address_creation VARCHAR(255) NOT NULL,
  ip_address_update   VARCHAR(255) NOT NULL,
  version             INT UNSIGNED NOT NULL DEFAULT 0,
  created_at          DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at          DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY subject (subject),
  KEY maybe_user_token (maybe_user_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Login challenges, with which a user signs in on a device by approving it in a browser.
CREATE TABLE user_login_challenges (
  id                             BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                          VARCHAR(32) NOT NULL,
  approval_token_sha256          BINARY(32) NOT NULL,
  device_token_sha256            BINARY(32) NOT NULL,
  confirmation_code              VARCHAR(32) NOT NULL,
  ip_address_creation            VARCHAR(255) NOT NULL,
  status                         VARCHAR(64) NOT NULL,  -- UserLoginChallengeStatus
  created_at                     DATETIME NOT NULL,
  expires_at                     DATETIME NOT NULL,
  maybe_deciding_user_token      VARCHAR(32) NULL,
  maybe_ip_address_decision      VARCHAR(255) NULL,
  maybe_decided_at               DATETIME NULL,
  maybe_failure_type             VARCHAR(64) NULL,  -- UserLoginChallengeFailureType
  maybe_ip_address_failure       VARCHAR(255) NULL,
  maybe_failed_at                DATETIME NULL,
  maybe_redeemed_user_session_id BIGINT UNSIGNED NULL,  -- user_sessions.id
  maybe_ip_address_redemption    VARCHAR(255) NULL,
  maybe_redeemed_at              DATETIME NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY approval_token_sha256 (approval_token_sha256),
  UNIQUE KEY device_token_sha256 (device_token_sha256),
  KEY status_expires_at (status, expires_at)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- One-time tickets with which staff sign in as a user.
CREATE TABLE user_impersonation_requests (
  id                       BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                    VARCHAR(32) NOT NULL,
  impersonated_user_token  VARCHAR(32) NOT NULL,
  impersonator_user_token  VARCHAR(32) NOT NULL,
  user_impersonation_token VARCHAR(64) NOT NULL,  -- SHA-256 of the secret, lower-case hex
  is_redeemed              TINYINT(1) NOT NULL DEFAULT 0,
  ip_address_creation      VARCHAR(255) NOT NULL,
  ip_address_redemption    VARCHAR(255) NULL,
  expires_at               DATETIME NOT NULL,
  created_at               DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at               DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY user_impersonation_token (user_impersonation_token),
  KEY impersonated_user_token_id (impersonated_user_token, id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE user_password_resets (
  id                       BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                    VARCHAR(32) NOT NULL,
  user_token               VARCHAR(32) NOT NULL,
  public_reset_token       VARCHAR(64) NOT NULL,  -- SHA-256 of the mailed code, lower-case hex
  current_password_version INT UNSIGNED NOT NULL,  -- must equal users.password_version
  is_redeemed              TINYINT(1) NOT NULL DEFAULT 0,
  ip_address_creation      VARCHAR(255) NOT NULL,
  ip_address_redemption    VARCHAR(255) NULL,
  expires_at               DATETIME NOT NULL,
  version                  INT UNSIGNED NOT NULL DEFAULT 0,
  created_at               DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY public_reset_token (public_reset_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- The history of e-mail addresses that staff have changed.
CREATE TABLE user_email_changes (
  id                          BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  user_token                  VARCHAR(32) NOT NULL,
  old_email                   VARCHAR(255) NOT NULL,
  new_email                   VARCHAR(255) NOT NULL,
  ip_address                  VARCHAR(255) NOT NULL,
  maybe_changed_by_user_token VARCHAR(32) NULL,
  created_at                  DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  KEY user_token_id (user_token, id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Badges are granted by hand.
CREATE TABLE badges (
  slug        VARCHAR(64) NOT NULL,
  title       VARCHAR(255) NOT NULL,
  description MEDIUMTEXT NOT NULL,
  image_url   VARCHAR(255) NOT NULL,
  PRIMARY KEY (slug)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- A badge may be granted twice.
CREATE TABLE user_badges (
  id         BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  badge_slug VARCHAR(64) NOT NULL,
  user_token VARCHAR(32) NOT NULL,
  created_at DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  KEY user_token (user_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- IGNORE keeps roles that exist already.
INSERT IGNORE INTO user_roles (
  slug,
  name,
  can_use_tts,
  can_use_w2l,
  can_delete_own_tts_results,
  can_delete_own_w2l_results,
  can_delete_own_account,
  can_upload_tts_models,
  can_upload_w2l_templates,
  can_delete_own_tts_models,
  can_delete_own_w2l_templates,
  can_approve_w2l_templates,
  can_edit_other_users_profiles,
  can_edit_other_users_tts_models,
  can_edit_other_users_w2l_templates,
  can_delete_other_users_tts_models,
  can_delete_other_users_tts_results,
  can_delete_other_users_w2l_templates,
  can_delete_other_users_w2l_results,
  can_ban_users,
  can_delete_users
) VALUES
  ('user', 'User', 1, 1, 1, 1, 1, 1, 1, 1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0),
  ('mod', 'Moderator', 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0),
  ('admin', 'Administrator', 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1);
