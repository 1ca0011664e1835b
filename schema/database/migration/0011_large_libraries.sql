-- Keeps lists and counts fast for users with hundreds of thousands of files.

-- These keys contain all columns by which a library is filtered, so that the server doesn't have to read the rows that
-- it filters out.
ALTER TABLE media_files
  DROP KEY fk_maybe_creator_user_token,
  DROP KEY idx_creator_created_at,
  ADD KEY fk_maybe_creator_user_token (
    maybe_creator_user_token, id,
    user_deleted_at, mod_deleted_at, is_user_upload, is_intermediate_system_file, creator_set_visibility,
    media_class, media_type),
  ADD KEY idx_creator_created_at (
    maybe_creator_user_token, created_at, id,
    user_deleted_at, mod_deleted_at, is_user_upload, is_intermediate_system_file, creator_set_visibility,
    media_class, media_type, maybe_engine_category, origin_product_category);

-- From now on, changes add to these counts or subtract from them, so the counts must be correct at the start. The
-- counted rows are locked, because a simultaneous change would be missed otherwise.
UPDATE tags
SET use_count = (
  SELECT COUNT(*)
  FROM media_file_tags
  JOIN media_files ON media_files.token = media_file_tags.media_file_token
  WHERE media_file_tags.tag_token = tags.token
    AND media_files.user_deleted_at IS NULL
    AND media_files.mod_deleted_at IS NULL
  LOCK IN SHARE MODE
);
