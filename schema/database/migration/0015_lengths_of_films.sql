-- The length for which a video is billed when a model gets it as a reference. Uploaders and workers may report any
-- duration. This one is measured by this system itself, frame by frame. Videos from before this column are measured
-- when an order uses them.
ALTER TABLE media_files
  ADD COLUMN maybe_measured_millis BIGINT UNSIGNED NULL
  AFTER maybe_duration_millis;
