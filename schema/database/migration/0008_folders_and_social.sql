-- Folders, tags, bookmarks, ratings, comments and featured items.

CREATE TABLE folders (
  id                                   BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                                VARCHAR(32) NOT NULL,
  name                                 VARCHAR(255) NOT NULL,
  owner_user_token                     VARCHAR(32) NOT NULL,
  maybe_parent_folder_token            VARCHAR(32) NULL,
  maybe_last_media_file_token_1        VARCHAR(32) NULL,
  maybe_last_media_file_token_2        VARCHAR(32) NULL,
  maybe_last_media_file_token_3        VARCHAR(32) NULL,
  maybe_last_media_file_token_4        VARCHAR(32) NULL,
  maybe_cover_image_custom_media_token VARCHAR(32) NULL,
  maybe_color_code                     VARCHAR(255) NULL,
  has_star                             TINYINT(1) NOT NULL DEFAULT 0,
  created_at                           DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                           DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  maybe_deleted_at                     DATETIME NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  KEY owner_user_token_id (owner_user_token, id),
  KEY maybe_parent_folder_token_id (maybe_parent_folder_token, id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE folder_media_files (
  id               BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  folder_token     VARCHAR(32) NOT NULL,
  media_file_token VARCHAR(32) NOT NULL,
  created_at       DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY folder_token_media_file_token (folder_token, media_file_token),
  KEY folder_token_id (folder_token, id),
  KEY media_file_token (media_file_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE tags (
  id                  BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token               VARCHAR(32) NOT NULL,
  tag_value           VARCHAR(255) NOT NULL,
  tag_value_lowercase VARCHAR(255) NOT NULL,
  creator_user_token  VARCHAR(32) NOT NULL,
  use_count           INT UNSIGNED NOT NULL DEFAULT 0,
  maybe_deleted_at    DATETIME NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY creator_user_token_tag_value_lowercase (creator_user_token, tag_value_lowercase),
  KEY creator_user_token_id (creator_user_token, id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE media_file_tags (
  media_file_token VARCHAR(32) NOT NULL,
  tag_token        VARCHAR(32) NOT NULL,
  user_token       VARCHAR(32) NOT NULL,
  PRIMARY KEY (media_file_token, tag_token),
  KEY tag_token (tag_token),
  KEY user_token (user_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE user_bookmarks (
  id           BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token        VARCHAR(32) NOT NULL,
  user_token   VARCHAR(32) NOT NULL,
  entity_type  VARCHAR(64) NOT NULL,  -- UserBookmarkEntityType
  entity_token VARCHAR(32) NOT NULL,
  version      INT UNSIGNED NOT NULL DEFAULT 0,
  created_at   DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at   DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  deleted_at   DATETIME NULL,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY user_token_entity_token_entity_type (user_token, entity_token, entity_type),
  KEY entity_type_entity_token_id (entity_type, entity_token, id),
  KEY user_token_deleted_at_created_at (user_token, deleted_at, created_at)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Withdrawn ratings keep their rows, with the value "neutral".
CREATE TABLE user_ratings (
  user_token      VARCHAR(32) NOT NULL,
  entity_type     VARCHAR(64) NOT NULL,  -- UserRatingEntityType
  entity_token    VARCHAR(32) NOT NULL,
  rating_value    VARCHAR(64) NOT NULL,  -- UserRatingValue
  vote_ip_address VARCHAR(255) NOT NULL,
  version         INT UNSIGNED NOT NULL DEFAULT 0,
  created_at      DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at      DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (user_token, entity_token, entity_type),
  KEY entity_type_entity_token_rating_value (entity_type, entity_token, rating_value)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Counts of ratings and bookmarks.
CREATE TABLE entity_stats (
  entity_type            VARCHAR(64) NOT NULL,  -- StatsEntityType
  entity_token           VARCHAR(32) NOT NULL,
  bookmark_count         INT UNSIGNED NOT NULL DEFAULT 0,
  ratings_positive_count INT UNSIGNED NOT NULL DEFAULT 0,
  ratings_negative_count INT UNSIGNED NOT NULL DEFAULT 0,
  PRIMARY KEY (entity_type, entity_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

CREATE TABLE comments (
  id                      BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                   VARCHAR(32) NOT NULL,
  uuid_idempotency_token  VARCHAR(255) NOT NULL,
  user_token              VARCHAR(32) NOT NULL,
  entity_type             VARCHAR(64) NOT NULL,  -- CommentEntityType
  entity_token            VARCHAR(32) NOT NULL,
  comment_markdown        MEDIUMTEXT NOT NULL,
  comment_rendered_html   MEDIUMTEXT NOT NULL,
  creator_ip_address      VARCHAR(255) NOT NULL,
  editor_ip_address       VARCHAR(255) NOT NULL,
  edited_at               DATETIME NULL,
  user_deleted_at         DATETIME NULL,
  mod_deleted_at          DATETIME NULL,
  object_owner_deleted_at DATETIME NULL,
  version                 INT UNSIGNED NOT NULL DEFAULT 0,
  created_at              DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at              DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  KEY entity_type_entity_token_id (entity_type, entity_token, id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- The items that staff feature.
CREATE TABLE featured_items (
  entity_type  VARCHAR(64) NOT NULL,  -- FeaturedItemEntityType
  entity_token VARCHAR(32) NOT NULL,
  deleted_at   DATETIME NULL,  -- NULL while featured
  PRIMARY KEY (entity_type, entity_token)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;
