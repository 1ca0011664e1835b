/*
 * Moves a job's row from waiting to started, and writes later changes to it. Both functions bind
 * the id last, because their WHERE clause comes after the placeholders in `assignments`.
 */
#include "schema/database/mysql_queries/job_tables.h"

namespace mysql_queries {

namespace {

struct JobLockRecord {
  std::string status;
};

}  // namespace

Result<bool> claim_job(const mysql::Pool& pool, std::string_view table, uint64_t id, std::string_view assignments,
                       mysql::Parameters values) {
  values.emplace_back(id);
  return pool.transaction([&](mysql::Transaction& transaction) -> Result<bool> {
    Transactor db(transaction);
    // The lock lasts until the transaction ends. A second worker that claims the same job waits
    // here, then reads 'started' and gets false.
    auto row = db.fetch_one<JobLockRecord>(fmt::format("SELECT status FROM {} WHERE id = ? FOR UPDATE", table), id);
    if (!row && row.error().is_not_found()) return fail("could not job");
    if (!row) return fail("query error", row.error());
    if (row->status != "pending" && row->status != "attempt_failed") return false;

    auto sql = fmt::format(R"(
        UPDATE {}
        SET {} status = 'started', attempt_count = attempt_count + 1, retry_at = NOW() + INTERVAL 2 MINUTE
        WHERE id = ?)",
                           table, assignments);
    // Binds a copy, so `values` stays intact for another run of the lambda.
    TRY(db.execute(sql, mysql::Parameters(values)));
    return true;
  });
}

Result<void> update_job(Transactor db, std::string_view table, uint64_t id, std::string_view assignments,
                        mysql::Parameters values) {
  values.emplace_back(id);
  auto updated = db.execute(fmt::format("UPDATE {} SET {} WHERE id = ?", table, assignments), std::move(values));
  if (!updated) return fail("error with query: " + debug(updated.error()));
  return {};
}

}  // namespace mysql_queries
