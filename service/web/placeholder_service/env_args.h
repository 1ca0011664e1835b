/*
 * Carries the settings from env_args to the server setup as plain values.
 */
#pragma once
#include <optional>
#include <string>

#include "lib/bootstrap/server_environment.h"

struct EnvArgs {
  std::string bind_address;
  /* Zero only stands here until env_args has read the setting, and is refused there. */
  uint32_t num_workers = 0;
  bool enable_gzip = false;
  ServerEnvironment server_environment = ServerEnvironment::Development;
  std::optional<std::string> maybe_status_alert_category, maybe_status_alert_custom_message;
  std::string community_chat_url;
};
Result<EnvArgs> env_args();
