#pragma once
// Brings a database up to the schema of this build. Each migration is applied once, in the order of the names; the
// table schema_migrations says how far it came. A migration that has been released must not change any more: add
// another.
#include <span>
#include <string>
#include <string_view>

#include "lib/result/result.h"

struct Migration {
  std::string_view name;
  std::string_view sql;  // statements that each end with a semicolon
};
std::span<const Migration> all_migrations();

// Creates the database when there is none. Several may run at once; one waits for the other. The error names the
// migration and the statement that failed; the next run goes on with that statement, and so it does after a run that
// was cut off, whatever the statement had done by then. A table that others use is waited for only shortly.
Result<void> migrate(const std::string& mysql_url, std::span<const Migration> migrations);

// The statements without their semicolons and without the comments around them.
std::vector<std::string_view> split_statements(std::string_view sql);
