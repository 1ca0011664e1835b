#pragma once
// Updates a database to the schema of this build. Migrations are applied once each, in the order of their names. The
// table schema_migrations records the progress. Never change a migration that has been released. Add another one
// instead.
#include <span>
#include <string>
#include <string_view>

#include "lib/result/result.h"

struct Migration {
  std::string_view name;
  std::string_view sql;  // statements that each end with a semicolon
};
std::span<const Migration> all_migrations();

// Creates the database if it doesn't exist, and applies all missing migrations. If several processes call this at once,
// they wait for each other, for up to 10 minutes. The error names the migration and the statement that failed. The next
// run continues with that statement. It also does so after a run that was interrupted, whatever that statement had done
// by then. If an open transaction has used a table, this waits only briefly and then fails.
Result<void> migrate(const std::string& mysql_url, std::span<const Migration> migrations);

// Returns the statements without their semicolons and without the comments between them.
std::vector<std::string_view> split_statements(std::string_view sql);
