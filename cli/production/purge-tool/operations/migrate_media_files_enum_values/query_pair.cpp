/*
 * Runs a migration as a series of limited updates. A count beforehand avoids needless updates and
 * gives an estimate for the log, but the loop ends only when an update changes no row.
 */
#include "cli/production/purge-tool/operations/migrate_media_files_enum_values/query_pair.h"

#include <ranges>

#include "cli/production/purge-tool/operations/operations.h"
#include "lib/log/log.h"
#include "lib/text/text.h"

struct CountRecord {
  uint64_t record_count;
};

// For the log only; the database gets the query with its line breaks.
static std::string single_line_query(std::string_view query) {
  std::string joined;
  for (auto line : std::views::split(query, '\n')) joined.append(trim(std::string_view(line))).append(" ");
  return std::string(trim(joined));
}

static Result<uint64_t> run_count_query(Transactor db, std::string_view query) {
  log_info("Running count query: {}", single_line_query(query));
  return TRY(db.fetch_one<CountRecord>(query)).record_count;
}

static Result<uint64_t> run_migrate_query(Transactor db, std::string_view query) {
  log_info("Running migrate query: {}", single_line_query(query));
  return TRY(db.execute(query)).rows_affected;
}

Result<void> QueryPair::run_migration(const mysql::Pool& mysql) const {
  auto remaining = TRY(run_count_query(mysql, count_query));
  log_info("Count: {}", remaining);
  if (remaining == 0) return {};
  // The pause is the loop's last step, so it falls between updates and not after the final one.
  for (;; runtime::sleep_for(pause_between_batches)) {
    auto updated = TRY(run_migrate_query(mysql, migrate_query));
    // Rows may be added after the count. With 5 remaining and 8 updated, the minimum gives 0 where
    // the unsigned difference would wrap around.
    remaining -= std::min(remaining, updated);
    log_info("Rows updated: {}; estimated remaining rows: {}", updated, remaining);
    // With a limit of 100000, 250000 rows take updates of 100000, 100000 and 50000, and a fourth
    // that finds none.
    if (updated == 0) return {};
  }
}
