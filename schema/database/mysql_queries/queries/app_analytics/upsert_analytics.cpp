/*
 * Builds the analytics upserts from the fields of the report structs. Report::add collects the
 * insert assignments, the update assignments and the values in step, and upsert joins them into
 * one statement.
 */
#include "schema/database/mysql_queries/queries/app_analytics/app_analytics.h"

namespace mysql_queries {

namespace {

// Each field of a report is a column of the same name.
struct Report {
  std::string columns, updates;
  mysql::Parameters values;

  // The value text must hold exactly one placeholder, because one parameter is added per field.
  // The trailing commas join the texts to the fixed assignments in upsert.
  template <class Fields>
  void add(const Fields& fields, std::string_view value = "?") {
    for (const reflect::Field& field : reflect::type_of<Fields>().fields) {
      columns += fmt::format("{} = {}, ", field.name, value);
      updates += fmt::format("{0} = VALUES({0}), ", field.name);
      values.push_back(mysql::Parameter::of(field.type(), reinterpret_cast<const char*>(&fields) + field.offset));
    }
  }
};

}  // namespace

// On insert, measurement_count + 1 starts from the column's default; on a duplicate key it starts
// from the stored count.
static Result<void, MysqlError<UpsertError>> upsert(Transactor db, std::string_view table, Report report) {
  TRY(db.execute(fmt::format(R"(
      INSERT INTO {}
      SET {} measurement_count = measurement_count + 1, first_active_at = NOW(), last_active_at = NOW()
      ON DUPLICATE KEY UPDATE {} measurement_count = measurement_count + 1, last_active_at = NOW())",
                             table, report.columns, report.updates),
                 std::move(report.values)));
  return {};
}

Result<void, MysqlError<UpsertError>> UpsertAnalyticsAppActiveUser::upsert_with_connection(Transactor db) const {
  Report report;
  report.add(*this);
  return upsert(db, "analytics_app_active_users", std::move(report));
}

Result<void, MysqlError<UpsertError>> UpsertAnalyticsAppSession::upsert_with_connection(Transactor db) const {
  // The token identifies the row, so it is left out of the updates. Its value comes first because
  // its placeholder does.
  Report report{.columns = "session_token = ?, ", .values = {session_token}};
  report.add(user);
  // VALUES() in the update part sees the result of IFNULL, so an absent count becomes 0 there too.
  report.add(counts, "IFNULL(?, 0)");
  return upsert(db, "analytics_app_sessions", std::move(report));
}

}  // namespace mysql_queries
