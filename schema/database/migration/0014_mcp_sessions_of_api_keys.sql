-- A session that was opened with an API key ends with the key. Older sessions continue, because it is not known which
-- key opened them.
ALTER TABLE mcp_sessions
  ADD COLUMN maybe_api_key_token VARCHAR(32) NULL  -- api_keys.token, of the key that opened the session
  AFTER user_token;
