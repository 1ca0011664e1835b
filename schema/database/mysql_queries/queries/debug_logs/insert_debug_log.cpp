#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/debug_logs/debug_logs.h"

namespace mysql_queries {

static std::optional<std::string> cut(const std::optional<std::string>& text, size_t characters) {
  if (!text) return std::nullopt;
  return truncate_str(*text, characters);
}

// Longer messages are truncated, because a message may contain everything that a client sent, and is stored even if the
// client's order is rejected.
static constexpr size_t longest_message = 64 << 10;

Result<void, DatabaseError> insert_debug_log(Transactor db, const DebugLog& entry) {
  TRY(db.execute(R"(
      INSERT INTO debug_logs
      SET
        event_token = ?,
        debug_log_type = ?,
        maybe_log_level = ?,
        maybe_creator_user_token = ?,
        maybe_ip_address = ?,
        maybe_url = ?,
        message = ?)",
                 entry.maybe_event_token ? *entry.maybe_event_token : DebugLogEventToken::generate(),
                 entry.debug_log_type, entry.maybe_log_level, entry.maybe_creator_user_token,
                 cut(entry.maybe_ip_address, 40), cut(entry.maybe_url, 255),
                 truncate_bytes(entry.message, longest_message)));
  return {};
}

}  // namespace mysql_queries
