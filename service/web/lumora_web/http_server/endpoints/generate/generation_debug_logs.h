#pragma once
// The trail of a generation that staff can read: its request, what a provider was asked, its failure.
#include "schema/database/mysql_queries/queries/debug_logs/debug_logs.h"

// What all rows of one request share.
struct GenerationDebugLog {
  DebugLogEventToken event_token = DebugLogEventToken::generate();
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<std::string> maybe_ip_address;
  std::optional<std::string> maybe_url;

  // A row that can't be written is only missing. The log tells of it by its type, unless it is called otherwise.
  void write(Transactor db, DebugLogType type, std::string message, std::string_view label = {}) const;
};
