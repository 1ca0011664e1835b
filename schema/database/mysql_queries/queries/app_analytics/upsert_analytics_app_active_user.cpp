/*
 * Records a user's activity in one product line: the first report inserts a row and later ones
 * overwrite it.
 */
#include "schema/database/mysql_queries/queries/app_analytics/app_analytics.h"

namespace mysql_queries {

Result<void, MysqlError<UpsertError>> UpsertAnalyticsAppActiveUser::upsert_with_connection(Transactor db) const {
  // The update part leaves out app_namespace and user_token, which pick the row, and
  // first_active_at, which keeps the time of the first report. In the insert part,
  // measurement_count + 1 starts from the column's default.
  TRY(db.execute(R"(
      INSERT INTO analytics_app_active_users
      SET
        app_namespace = ?,
        user_token = ?,
        app_version = ?,
        os_platform = ?,
        os_version = ?,
        session_duration_seconds = ?,
        ip_address = ?,
        measurement_count = measurement_count + 1,
        first_active_at = NOW(),
        last_active_at = NOW()
      ON DUPLICATE KEY UPDATE
        app_version = VALUES(app_version),
        os_platform = VALUES(os_platform),
        os_version = VALUES(os_version),
        session_duration_seconds = VALUES(session_duration_seconds),
        ip_address = VALUES(ip_address),
        measurement_count = measurement_count + 1,
        last_active_at = NOW())",
                 app_namespace, user_token, app_version, os_platform, os_version, session_duration_seconds,
                 ip_address));
  return {};
}

}  // namespace mysql_queries
