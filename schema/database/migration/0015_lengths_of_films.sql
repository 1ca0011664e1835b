-- By how much a film is billed when a model gets it as a reference. Uploaders and workers may tell any duration; this is
-- what we have measured ourselves, frame by frame. Films from before this column are measured when they are ordered.
ALTER TABLE media_files
  ADD COLUMN maybe_measured_millis BIGINT UNSIGNED NULL
  AFTER maybe_duration_millis;
