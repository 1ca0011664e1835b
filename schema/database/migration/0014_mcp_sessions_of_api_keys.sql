-- What an API key has opened ends with it. Sessions from before this column go on until they expire.
ALTER TABLE mcp_sessions
  ADD COLUMN maybe_api_key_token VARCHAR(32) NULL  -- api_keys.token, of the key that opened the session
  AFTER user_token;
