#pragma once
// Debug logs with which staff can trace a generation: its request, what was sent to the provider, and its failure.
#include "schema/database/mysql_queries/queries/debug_logs/debug_logs.h"

// The fields that all debug logs of one request share.
struct GenerationDebugLog {
  DebugLogEventToken event_token = DebugLogEventToken::generate();
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<std::string> maybe_ip_address;
  std::optional<std::string> maybe_url;

  // Writes one row. A failure is only logged, with `label` as the row's name, or else with a name for its type.
  void write(Transactor db, DebugLogType type, std::string message, std::string_view label = {}) const;
};
