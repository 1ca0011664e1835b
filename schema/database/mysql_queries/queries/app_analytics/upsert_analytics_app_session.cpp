/*
 * Stores the latest report of a client session in a single statement: the first report for a
 * session token inserts a row, and a later one overwrites its values. The row keeps
 * first_active_at from the first report and counts the reports in measurement_count. The user's
 * details and the usage counts come from the two structs nested in the session.
 */
#include "schema/database/mysql_queries/queries/app_analytics/app_analytics.h"

namespace mysql_queries {

// Counts replace the stored ones and aren't added to them: if a session reports 1 and then 5
// generations, the row holds 5, while measurement_count goes from 1 to 2. Sending the same report
// again changes only measurement_count and last_active_at.
Result<void, MysqlError<UpsertError>> UpsertAnalyticsAppSession::upsert_with_connection(Transactor db) const {
  // Values are bound by position, 8 for the session and user and then 16 counts, so a new column
  // needs its placeholder and its argument at the same place, and a VALUES line in the update
  // part. VALUES(x) is what the insert would have stored, so value_or(0) serves both parts. Absent
  // user fields such as os_version are bound as NULL instead and clear the stored value. The
  // update part leaves out session_token, since it is the key that found the row.
  TRY(db.execute(R"(
      INSERT INTO analytics_app_sessions
      SET
        session_token = ?,
        app_namespace = ?,
        user_token = ?,
        app_version = ?,
        os_platform = ?,
        os_version = ?,
        session_duration_seconds = ?,
        ip_address = ?,
        measurement_count = measurement_count + 1,
        total_generation_count = ?,
        image_generation_count = ?,
        video_generation_count = ?,
        object_generation_count = ?,
        text_to_image_count = ?,
        image_to_image_count = ?,
        text_to_video_count = ?,
        image_to_video_count = ?,
        text_to_object_count = ?,
        image_to_object_count = ?,
        image_page_prompt_count = ?,
        video_page_prompt_count = ?,
        edit_page_prompt_count = ?,
        stage_page_prompt_count = ?,
        object_page_prompt_count = ?,
        other_page_prompt_count = ?,
        first_active_at = NOW(),
        last_active_at = NOW()
      ON DUPLICATE KEY UPDATE
        app_namespace = VALUES(app_namespace),
        user_token = VALUES(user_token),
        app_version = VALUES(app_version),
        os_platform = VALUES(os_platform),
        os_version = VALUES(os_version),
        session_duration_seconds = VALUES(session_duration_seconds),
        ip_address = VALUES(ip_address),
        measurement_count = measurement_count + 1,
        total_generation_count = VALUES(total_generation_count),
        image_generation_count = VALUES(image_generation_count),
        video_generation_count = VALUES(video_generation_count),
        object_generation_count = VALUES(object_generation_count),
        text_to_image_count = VALUES(text_to_image_count),
        image_to_image_count = VALUES(image_to_image_count),
        text_to_video_count = VALUES(text_to_video_count),
        image_to_video_count = VALUES(image_to_video_count),
        text_to_object_count = VALUES(text_to_object_count),
        image_to_object_count = VALUES(image_to_object_count),
        image_page_prompt_count = VALUES(image_page_prompt_count),
        video_page_prompt_count = VALUES(video_page_prompt_count),
        edit_page_prompt_count = VALUES(edit_page_prompt_count),
        stage_page_prompt_count = VALUES(stage_page_prompt_count),
        object_page_prompt_count = VALUES(object_page_prompt_count),
        other_page_prompt_count = VALUES(other_page_prompt_count),
        last_active_at = NOW())",
                 session_token, user.app_namespace, user.user_token, user.app_version, user.os_platform,
                 user.os_version, user.session_duration_seconds, user.ip_address,
                 counts.total_generation_count.value_or(0), counts.image_generation_count.value_or(0),
                 counts.video_generation_count.value_or(0), counts.object_generation_count.value_or(0),
                 counts.text_to_image_count.value_or(0), counts.image_to_image_count.value_or(0),
                 counts.text_to_video_count.value_or(0), counts.image_to_video_count.value_or(0),
                 counts.text_to_object_count.value_or(0), counts.image_to_object_count.value_or(0),
                 counts.image_page_prompt_count.value_or(0), counts.video_page_prompt_count.value_or(0),
                 counts.edit_page_prompt_count.value_or(0), counts.stage_page_prompt_count.value_or(0),
                 counts.object_page_prompt_count.value_or(0), counts.other_page_prompt_count.value_or(0)));
  return {};
}

}  // namespace mysql_queries
