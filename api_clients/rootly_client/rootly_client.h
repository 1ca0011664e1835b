#pragma once
// Alerts by way of Rootly.
#include "lib/bootstrap/server_environment.h"
#include "lib/pager/pager.h"

struct RootlyConfig {
  std::string api_key;
  std::string base_url = "https://api.rootly.com";
  // Which urgency of the account stands for which of ours; without an id the account's default applies.
  std::optional<std::string> urgency_id_high = {}, urgency_id_medium = {}, urgency_id_low = {};
  struct NotificationTarget {
    std::string type, id;
  };
  std::optional<NotificationTarget> notification_target = {};
};

PagerBackend rootly_backend(RootlyConfig config);

// The pager of a program, as its settings want it: ENABLE_PAGING, ROOTLY_API_KEY and further ROOTLY_ variables. Without
// the first two it takes alerts and sends none.
Pager build_pager(std::string_view application_name, ServerEnvironment environment, std::string hostname);
