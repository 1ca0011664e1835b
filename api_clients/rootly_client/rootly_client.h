#pragma once
// Sends alerts through Rootly.
#include "lib/bootstrap/server_environment.h"
#include "lib/pager/pager.h"

struct RootlyConfig {
  std::string api_key;
  std::string base_url = "https://api.rootly.com";
  // The ids of the urgencies in the Rootly account that correspond to ours. Without an id, the account's default
  // applies.
  std::optional<std::string> urgency_id_high = {}, urgency_id_medium = {}, urgency_id_low = {};
  struct NotificationTarget {
    std::string type, id;
  };
  std::optional<NotificationTarget> notification_target = {};
};

PagerBackend rootly_backend(RootlyConfig config);

// Returns the pager of a program, configured by ENABLE_PAGING, ROOTLY_API_KEY and other ROOTLY_ variables. Unless
// paging is enabled and there is an API key, the pager accepts alerts but sends none.
Pager build_pager(std::string_view application_name, ServerEnvironment environment, std::string hostname);
