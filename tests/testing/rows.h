#pragma once
// Inserts the rows that most tests need. A test gives only the values that matter to it, and the rest get defaults:
//
//   auto ann = make_user(db, {.username = "ann", .role = "mod"});
//   auto ben = make_user(db, {.columns = {{"is_banned", true}}});
//   auto session = make_session(db, ann);
#include "schema/public/tokens/tokens.h"
#include "tests/testing/test_database.h"

using Columns = std::vector<std::pair<std::string_view, mysql::Parameter>>;
// Returns the columns that a test gives, and the defaults of those that it omits.
Columns with_defaults(Columns columns, Columns defaults);

// The user "ann" gets the token "user_ann", the display name "Ms ann" and the gravatar hash "hash_ann".
struct UserRow {
  std::string username;       // by default "nobody_1", "nobody_2" and so on
  std::string email_address;  // by default USERNAME@example.com
  std::string role = "user";  // or "mod", "admin" or a role that the test inserts
  Columns columns;            // any others
};
UserToken make_user(const TestDatabase& db, UserRow user = {});

// Creates a session that is valid for an hour.
UserSessionToken make_session(const TestDatabase& db, const UserToken& user, Columns columns = {});

// Inserts a public image that an anonymous user generated.
MediaFileToken make_media_file(const TestDatabase& db, Columns columns = {},
                               MediaFileToken token = MediaFileToken::generate());

// Inserts a wallet in the creative tool's namespace, with banked credits and without ledger entries.
WalletToken make_wallet(const TestDatabase& db, const UserToken& owner, uint64_t credits, Columns columns = {},
                        WalletToken token = WalletToken::generate());
