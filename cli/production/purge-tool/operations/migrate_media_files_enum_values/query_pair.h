#pragma once
// Changes many rows in steps, because a single statement would lock them all at once.
#include "lib/mysql/mysql.h"

struct QueryPair {
  std::string_view count_query;    // returns record_count: the number of rows still to change
  std::string_view migrate_query;  // changes a limited number of them

  // Repeats the update until it finds no more rows. The count only shows the progress.
  Result<void> run_migration(const mysql::Pool& mysql) const;
};
