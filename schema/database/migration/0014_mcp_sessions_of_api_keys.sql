-- A session that an API key has opened ends with the key. Nobody knows the keys of older ones, so these go on.
ALTER TABLE mcp_sessions
  ADD COLUMN maybe_api_key_token VARCHAR(32) NULL  -- api_keys.token, of the key that opened the session
  AFTER user_token;
