#pragma once
// A change of more rows than one statement should lock.
#include "lib/mysql/mysql.h"

struct QueryPair {
  std::string_view count_query;    // gives record_count: the rows still to change
  std::string_view migrate_query;  // changes a limited number of them

  // Until the update finds nothing more; the count only shows the progress.
  Result<void> run_migration(const mysql::Pool& mysql) const;
};
