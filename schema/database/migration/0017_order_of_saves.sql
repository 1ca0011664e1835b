-- Of two saves of a project the one that began later stays, whichever is done first. What was stored before this column
-- gives way to any. It is the last column, for there it costs no time, however long the table is.
ALTER TABLE media_files
  ADD COLUMN maybe_saved_at DATETIME(6) NULL;  -- when the save of the present contents began
