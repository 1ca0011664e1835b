// Endpoints for the staff audit log and the debug logs.
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/debug_logs/debug_logs.h"
#include "schema/database/mysql_queries/queries/staff_audit_logs/staff_audit_logs.h"
#include "service/web/lumora_web/http_server/endpoints/moderation/staff_log_page.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::DebugLogRow, mysql_queries::log_failure;

namespace {

struct ListStaffAuditLogsSuccessResponse {
  bool success = true;
  std::vector<mysql_queries::StaffAuditLogResponse> audit_logs;
  std::optional<std::string> maybe_cursor;
};

Result<ListStaffAuditLogsSuccessResponse, CommonWebError> moderator_list_staff_audit_logs(Call& call,
                                                                                          Query<OwnListParams> query) {
  TRY(require_moderator(call));
  auto page = TRY(staff_log_page(call, "modstfaud", *query, [&](std::optional<uint64_t> cursor, uint32_t limit) {
    return log_failure(LogLevel::Warn, "Failed to list staff audit logs",
                       mysql_queries::list_staff_audit_logs(call.server.mysql, cursor, limit));
  }));
  return ListStaffAuditLogsSuccessResponse{.audit_logs = std::move(page.rows),
                                           .maybe_cursor = std::move(page.maybe_cursor)};
}

// ---- Debug logs ----

struct ModerationDebugLogUser {
  UserToken user_token;
  std::string display_name, username, gravatar_hash;
};

struct ModerationDebugLogEntry {
  uint64_t id;
  DebugLogEventToken event_token;
  DebugLogType debug_log_type;
  std::optional<DebugLogLevel> maybe_log_level;
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<std::string> maybe_ip_address, maybe_url;
  std::string message;
  DateTime created_at;
  std::optional<ModerationDebugLogUser> maybe_user;
};

std::optional<ModerationDebugLogUser> user_of(const DebugLogRow& row) {
  if (!row.maybe_creator_user_token || !row.maybe_user_display_name || !row.maybe_user_username ||
      !row.maybe_user_gravatar_hash)
    return std::nullopt;
  return ModerationDebugLogUser{*row.maybe_creator_user_token, *row.maybe_user_display_name, *row.maybe_user_username,
                                *row.maybe_user_gravatar_hash};
}

std::vector<ModerationDebugLogEntry> entries_of(std::vector<DebugLogRow> rows) {
  std::vector<ModerationDebugLogEntry> entries;
  for (auto& row : rows)
    entries.push_back({row.id, row.event_token, row.debug_log_type, row.maybe_log_level, row.maybe_creator_user_token,
                       row.maybe_ip_address, row.maybe_url, std::move(row.message), row.created_at, user_of(row)});
  return entries;
}

uint32_t debug_logs_per_page(std::optional<uint32_t> limit) { return std::min(limit.value_or(50), 200U); }

struct ModerationListDebugLogsForTokenQueryParams {
  std::optional<uint32_t> limit;
};

struct ModerationListDebugLogsForTokenSuccessResponse {
  bool success = true;
  std::vector<ModerationDebugLogEntry> debug_logs;
};

Result<ModerationListDebugLogsForTokenSuccessResponse, CommonWebError> moderation_list_debug_logs_for_token(
    Call& call, PathToken<DebugLogEventToken> event, Query<ModerationListDebugLogsForTokenQueryParams> query) {
  TRY(require_moderator(call));
  auto rows = TRY(log_failure(
      LogLevel::Warn, "Error listing debug logs for token " + event->text,
      mysql_queries::list_debug_logs_for_token(call.server.mysql, event, debug_logs_per_page(query->limit))));
  return ModerationListDebugLogsForTokenSuccessResponse{.debug_logs = entries_of(std::move(rows))};
}

struct ModerationListDebugLogsForUserQueryParams {
  std::optional<uint64_t> cursor;
  std::optional<uint32_t> limit;
};

struct DebugLogsPageResponse {
  bool success = true;
  std::vector<ModerationDebugLogEntry> debug_logs;
  std::optional<uint64_t> next_cursor;
};

DebugLogsPageResponse response_of(mysql_queries::NewestFirstPage<DebugLogRow> page) {
  return {.debug_logs = entries_of(std::move(page.rows)), .next_cursor = page.maybe_next_cursor};
}

Result<DebugLogsPageResponse, CommonWebError> moderation_list_debug_logs_for_user(
    Call& call, PathToken<UserToken> user, Query<ModerationListDebugLogsForUserQueryParams> query) {
  TRY(require_moderator(call));
  auto page = mysql_queries::list_debug_logs_for_user(call.server.mysql, user, query->cursor,
                                                      debug_logs_per_page(query->limit));
  return response_of(
      TRY(log_failure(LogLevel::Warn, "Error listing debug logs for user " + user->text, std::move(page))));
}

struct ModerationListAllDebugLogsQueryParams {
  std::optional<std::string> severities;
  std::optional<uint64_t> cursor;
  std::optional<uint32_t> limit;

  // An empty list selects all rows.
  Result<std::vector<DebugLogLevel>, EnumError> parsed_severities() const {
    std::vector<DebugLogLevel> levels;
    if (!severities) return levels;
    for (auto word : comma_separated(*severities)) levels.push_back(TRY(from_str<DebugLogLevel>(word)));
    return levels;
  }
};

Result<DebugLogsPageResponse, CommonWebError> moderation_list_all_debug_logs(
    Call& call, Query<ModerationListAllDebugLogsQueryParams> query) {
  auto levels = query->parsed_severities();
  if (!levels) return fail(CommonWebError::bad_input("invalid severities parameter: " + levels.error().display()));
  TRY(require_moderator(call));
  auto page =
      mysql_queries::list_all_debug_logs(call.server.mysql, query->cursor, *levels, debug_logs_per_page(query->limit));
  return response_of(TRY(log_failure(LogLevel::Warn, "Error listing all debug logs", std::move(page))));
}

}  // namespace

http::Response moderator_list_staff_audit_logs_handler(Call& call) {
  return answer(call, moderator_list_staff_audit_logs);
}
http::Response moderation_list_debug_logs_for_token_handler(Call& call) {
  return answer(call, moderation_list_debug_logs_for_token);
}
http::Response moderation_list_debug_logs_for_user_handler(Call& call) {
  return answer(call, moderation_list_debug_logs_for_user);
}
http::Response moderation_list_all_debug_logs_handler(Call& call) {
  return answer(call, moderation_list_all_debug_logs);
}
