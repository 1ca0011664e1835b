#include "service/web/lumora_web/http_server/endpoints/generate/generation_debug_logs.h"

#include "lib/log/log.h"

static std::string_view name_of(DebugLogType type) {
  switch (type) {
    case DebugLogType::HttpRequest: return "HTTP request";
    case DebugLogType::BackendFailure: return "generation failure";
    case DebugLogType::VezeroRequest: return "Vezero request";
    default: return to_str(type);
  }
}

void GenerationDebugLog::write(Transactor db, DebugLogType type, std::string message, std::string_view label) const {
  auto level = type == DebugLogType::BackendFailure ? DebugLogLevel::Error : DebugLogLevel::Info;
  auto written = mysql_queries::insert_debug_log(
      db, {event_token, type, level, maybe_creator_user_token, maybe_ip_address, maybe_url, std::move(message)});
  if (!written)
    log_warn("Failed to insert {} debug log: {}", label.empty() ? name_of(type) : label, debug(written.error()));
}
