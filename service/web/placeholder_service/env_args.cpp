/*
 * Reads the settings from the environment and stops at the first one that is missing or wrong, so
 * the program does not start on a guess.
 */
#include "service/web/placeholder_service/env_args.h"

#include "lib/easyenv/env.h"

Result<EnvArgs> env_args() {
  EnvArgs args;
  args.bind_address = get_env_string_or_default("BIND_ADDRESS", "0.0.0.0:12345");
  args.num_workers = TRY(get_env_num<uint32_t>("NUM_WORKERS", 8));
  // Zero is a valid uint32_t and passes the parser, so it needs its own check.
  if (args.num_workers == 0) return fail("NUM_WORKERS must be greater than 0");
  args.enable_gzip = TRY(get_env_num<bool>("ENABLE_GZIP", false));
  // Has no default: the inner TRY catches a missing variable, the outer one an unknown name.
  args.server_environment = TRY(from_str<ServerEnvironment>(TRY(get_env_string_required("SERVER_ENVIRONMENT"))));
  args.maybe_status_alert_category = get_env_string_optional("FF_STATUS_ALERT_CATEGORY");
  args.maybe_status_alert_custom_message = get_env_string_optional("FF_STATUS_ALERT_CUSTOM_MESSAGE");
  args.community_chat_url = get_env_string_or_default("COMMUNITY_CHAT_URL", "https://discord.com");
  return args;
}
