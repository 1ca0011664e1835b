#pragma once
// Rows that most tests need. A test names what it cares about; the rest has sensible values:
//
//   auto ann = make_user(db, {.username = "ann", .role = "mod"});
//   auto ben = make_user(db, {.columns = {{"is_banned", true}}});
//   auto session = make_session(db, ann);
#include "schema/public/tokens/tokens.h"
#include "tests/testing/test_database.h"

using Columns = std::vector<std::pair<std::string_view, mysql::Parameter>>;
// The columns that a test gives, and those of the defaults that it leaves out.
Columns with_defaults(Columns columns, Columns defaults);

// For "ann": token "user_ann", display name "Ms ann", gravatar hash "hash_ann".
struct UserRow {
  std::string username;       // "nobody_1", "nobody_2" and so on
  std::string email_address;  // USERNAME@example.com
  std::string role = "user";  // also "mod" and "admin", or one that the test inserts
  Columns columns;            // any others
};
UserToken make_user(const TestDatabase& db, UserRow user = {});

// Live for an hour.
UserSessionToken make_session(const TestDatabase& db, const UserToken& user, Columns columns = {});

// A public image that somebody generated while signed out.
MediaFileToken make_media_file(const TestDatabase& db, Columns columns = {},
                               MediaFileToken token = MediaFileToken::generate());

// In the creative tool's namespace, with banked credits and no ledger.
WalletToken make_wallet(const TestDatabase& db, const UserToken& owner, uint64_t credits, Columns columns = {},
                        WalletToken token = WalletToken::generate());
