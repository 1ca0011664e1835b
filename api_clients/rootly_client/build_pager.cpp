/*
 * Assembles a Pager from environment variables. build_pager checks the switch first and the API
 * key second, and returns a default Pager if paging is off or the key is absent. Only after both
 * checks does it read the other Rootly settings and hand the finished backend to the Pager.
 */
#include "api_clients/rootly_client/rootly_client.h"
#include "lib/easyenv/env.h"
#include "lib/log/log.h"
#include "lib/shared_env_var_config/shared_env_var_config.h"

static RootlyConfig rootly_config_from_env(std::string api_key) {
  RootlyConfig config{.api_key = std::move(api_key)};
  // The address already in config serves as the default, so it is written down only in
  // RootlyConfig.
  config.base_url = get_env_string_or_default("ROOTLY_API_URL", config.base_url);
  config.urgency_id_high = get_env_string_optional("ROOTLY_URGENCY_ID_HIGH");
  config.urgency_id_medium = get_env_string_optional("ROOTLY_URGENCY_ID_MEDIUM");
  config.urgency_id_low = get_env_string_optional("ROOTLY_URGENCY_ID_LOW");
  auto target_type = env_optional_rootly_notification_target_type();
  auto target_id = env_optional_rootly_notification_target_id();
  // A target needs both parts. With just a type or just an id, notification_target stays empty and
  // the alert names no target.
  if (target_type && target_id) config.notification_target = {*target_type, *target_id};
  return config;
}

Pager build_pager(std::string_view application_name, ServerEnvironment environment, std::string hostname) {
  bool is_enabled = env_enable_paging_default_false();
  log_info("Paging enabled: {}", is_enabled);
  if (!is_enabled) {
    log_warn("ENABLE_PAGING is false. Pager will be NoOp.");
    return {};
  }
  auto api_key = env_optional_rootly_api_key();
  if (!api_key) {
    log_warn("ROOTLY_API_KEY not set. Pager will not send real pages.");
    return {};
  }
  log_info("Rootly API key found. Configuring pager with Rootly backend.");
  PagerSettings settings{
      .application_name = std::string(application_name),
      .environment = std::string(to_str(environment)),
      .hostname = std::move(hostname),
      .service_id = get_env_string_or_default("ROOTLY_SERVICE_ID", "00000000-0000-0000-0000-000000000000"),
  };
  return Pager(std::move(settings), rootly_backend(rootly_config_from_env(*std::move(api_key))));
}
