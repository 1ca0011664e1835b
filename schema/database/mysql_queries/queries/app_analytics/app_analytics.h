#pragma once
// Usage reports from client applications: one row per session, and one row per user and product line.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/enums/payments.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// A report replaces all values of the previous one. Values that are absent from the new report are reset.
struct UpsertAnalyticsAppActiveUser {
  PaymentsNamespace app_namespace;
  UserToken user_token;
  std::optional<std::string> app_version;
  std::optional<std::string> os_platform;
  std::optional<std::string> os_version;
  std::optional<uint64_t> session_duration_seconds;
  std::string ip_address;

  Result<void, MysqlError<UpsertError>> upsert_with_connection(Transactor db) const;
};

struct AppUsageCounts {
  std::optional<uint16_t> total_generation_count;
  std::optional<uint16_t> image_generation_count;
  std::optional<uint16_t> video_generation_count;
  std::optional<uint16_t> object_generation_count;
  std::optional<uint16_t> text_to_image_count;
  std::optional<uint16_t> image_to_image_count;
  std::optional<uint16_t> text_to_video_count;
  std::optional<uint16_t> image_to_video_count;
  std::optional<uint16_t> text_to_object_count;
  std::optional<uint16_t> image_to_object_count;
  std::optional<uint16_t> image_page_prompt_count;
  std::optional<uint16_t> video_page_prompt_count;
  std::optional<uint16_t> edit_page_prompt_count;
  std::optional<uint16_t> stage_page_prompt_count;
  std::optional<uint16_t> object_page_prompt_count;
  std::optional<uint16_t> other_page_prompt_count;
};
struct UpsertAnalyticsAppSession {
  AppSessionToken session_token;
  UpsertAnalyticsAppActiveUser user;
  AppUsageCounts counts;  // absent counts are stored as 0

  Result<void, MysqlError<UpsertError>> upsert_with_connection(Transactor db) const;
};

}  // namespace mysql_queries
