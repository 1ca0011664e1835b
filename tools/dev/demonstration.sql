-- The demo account of `./dev run`: "demo" with the password "demonstration", and credits to spend.
INSERT IGNORE INTO users
  (token, username, display_name, email_address, email_gravatar_hash, password_hash, profile_markdown,
   profile_rendered_html, user_role_slug, ip_address_creation, ip_address_last_login, ip_address_last_update)
VALUES
  ('user_demonstration', 'demo', 'Demo', 'demo@example.com', '7c4ff521986b4ff8d29440beec01972d',
   '$2b$10$p6Db9phj0Vx.c7BE1Z88G.f3uYDBs31vuUGGGa6GrcexGbhqX9iga', '', '', 'user', '127.0.0.1', '127.0.0.1',
   '127.0.0.1');
INSERT IGNORE INTO wallets (token, wallet_namespace, owner_user_token, banked_credits)
VALUES ('wallet_demonstration', 'zentile', 'user_demonstration', 100000);
INSERT IGNORE INTO wallet_ledger_entries
  (token, wallet_token, entry_type, credits_delta, banked_credits_before, banked_credits_after, monthly_credits_before,
   monthly_credits_after)
VALUES ('wle_demonstration', 'wallet_demonstration', 'staff_add_banked', 100000, 0, 100000, 0, 0);
