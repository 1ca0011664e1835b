/*
 * Inserts users, sessions, media files and wallets for tests. Each of these functions lists
 * default columns, lets with_defaults() drop those that the caller has given, inserts the row and
 * returns the token that its defaults contain.
 */
#include "tests/testing/rows.h"

#include "lib/time/time.h"

// Compares by name only: if a test gives "media_type" as "jpg", the default "png" is left out. The
// names are views, so their text must outlive the result; the defaults here use literals.
Columns with_defaults(Columns columns, Columns defaults) {
  for (auto& column : defaults)
    if (std::ranges::find(columns, column.first, &Columns::value_type::first) == columns.end())
      columns.push_back(std::move(column));
  return columns;
}

UserToken make_user(const TestDatabase& db, UserRow user) {
  // Atomic, so that threads of one test program get different names.
  static std::atomic<int> last{0};
  if (user.username.empty()) user.username = fmt::format("nobody_{}", ++last);
  if (user.email_address.empty()) user.email_address = user.username + "@example.com";
  // Needs the final username, as do the defaults below. A "username" among the columns would
  // change that column alone, not the token, email address or display name.
  UserToken token("user_" + user.username);
  db.insert("users", with_defaults(std::move(user.columns), {{"token", token},
                                                             {"username", user.username},
                                                             {"display_name", "Ms " + user.username},
                                                             {"email_address", user.email_address},
                                                             {"email_gravatar_hash", "hash_" + user.username},
                                                             {"user_role_slug", user.role}}));
  return token;
}

UserSessionToken make_session(const TestDatabase& db, const UserToken& user, Columns columns) {
  auto token = UserSessionToken::generate();
  // A test that needs an expired session gives its own "expires_at", which replaces this one.
  db.insert("user_sessions",
            with_defaults(std::move(columns),
                          {{"token", token}, {"user_token", user}, {"expires_at", utc_now() + std::chrono::hours(1)}}));
  return token;
}

MediaFileToken make_media_file(const TestDatabase& db, Columns columns, MediaFileToken token) {
  db.insert("media_files", with_defaults(std::move(columns), {{"token", token},
                                                              {"media_class", "image"},
                                                              {"media_type", "png"},
                                                              {"origin_category", "inference"},
                                                              {"origin_product_category", "image_gen"},
                                                              {"creator_set_visibility", "public"}}));
  return token;
}

WalletToken make_wallet(const TestDatabase& db, const UserToken& owner, uint64_t credits, Columns columns,
                        WalletToken token) {
  // The owner and the credits are defaults too, so a column of the same name wins over the
  // argument.
  db.insert("wallets", with_defaults(std::move(columns), {{"token", token},
                                                          {"wallet_namespace", "zentile"},
                                                          {"owner_user_token", owner},
                                                          {"banked_credits", credits}}));
  return token;
}
