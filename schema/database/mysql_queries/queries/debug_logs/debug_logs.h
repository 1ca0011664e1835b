#pragma once
// A log of requests, provider responses and failures, for staff. All rows of one event have its token.
#include "schema/database/mysql_queries/errors.h"
#include "schema/database/mysql_queries/pages.h"
#include "schema/public/enums/logs.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct DebugLog {
  std::optional<DebugLogEventToken> maybe_event_token;  // if absent, a new one is generated
  DebugLogType debug_log_type;
  std::optional<DebugLogLevel> maybe_log_level;
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<std::string> maybe_ip_address;  // truncated to 40 characters
  std::optional<std::string> maybe_url;         // truncated to fit its column
  std::string message;                          // truncated to 64 KiB
};
Result<void, DatabaseError> insert_debug_log(Transactor db, const DebugLog& entry);

struct DebugLogRow {
  uint64_t id;
  DebugLogEventToken event_token;
  DebugLogType debug_log_type;
  std::optional<DebugLogLevel> maybe_log_level;
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<std::string> maybe_ip_address;
  std::optional<std::string> maybe_url;
  std::string message;
  DateTime created_at;
  std::optional<std::string> maybe_user_display_name;
  std::optional<std::string> maybe_user_username;
  std::optional<std::string> maybe_user_gravatar_hash;
};
// Returns the rows that have one of `levels`, or all rows if `levels` is empty, newest first.
Result<NewestFirstPage<DebugLogRow>, DatabaseError> list_all_debug_logs(Transactor db,
                                                                        std::optional<uint64_t> maybe_cursor,
                                                                        const std::vector<DebugLogLevel>& levels,
                                                                        uint32_t page_size);
Result<NewestFirstPage<DebugLogRow>, DatabaseError> list_debug_logs_for_user(Transactor db, const UserToken& creator,
                                                                             std::optional<uint64_t> maybe_cursor,
                                                                             uint32_t page_size);
// Returns the first rows of the event, oldest first.
Result<std::vector<DebugLogRow>, DatabaseError> list_debug_logs_for_token(Transactor db,
                                                                          const DebugLogEventToken& event,
                                                                          uint32_t page_size);

}  // namespace mysql_queries
