-- If two saves of a project overlap, the one that started later wins, whichever finishes first. Any save replaces what
-- was stored before this column existed. The column comes last, because adding it there takes no time, however long the
-- table is.
ALTER TABLE media_files
  ADD COLUMN maybe_saved_at DATETIME(6) NULL;  -- when the save of the present contents began
