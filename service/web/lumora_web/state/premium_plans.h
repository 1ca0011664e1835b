#pragma once
// What users have booked, or been given, decides how soon their jobs run and what these may do.
#include <filesystem>
#include <map>

#include "lib/bootstrap/server_environment.h"
#include "service/web/lumora_web/http_server/session/session_checker.h"

enum PlanClass : uint8_t { FreePlan, LoyaltyPlan, PaidPlan };

struct Plan {
  std::string slug;
  std::optional<std::string> stripe_product_id = {}, stripe_price_id = {};
  uint8_t priority_level = 0;  // jobs of a higher one run first
  PlanClass plan_class = FreePlan;
  // Jobs that only go on while their user watches.
  bool requires_keepalive_for_lipsync = true, requires_keepalive_for_video_filters = true,
       requires_keepalive_for_workflows = true;
  bool can_remove_lipsync_watermark = false;
};

struct PremiumPlans {
  using ByText = std::map<std::string, Plan, std::less<>>;
  ByText production_by_slug, development_by_slug;
  ByText by_stripe_product_id, by_stripe_price_id;  // of both environments

  static Result<PremiumPlans> read(const std::filesystem::path& toml_file);
  const ByText& by_slug(ServerEnvironment environment) const {
    return environment == ServerEnvironment::Production ? production_by_slug : development_by_slug;
  }
};

// The plan that serves the caller best; there is always one.
Plan get_correct_plan_for_session(const PremiumPlans& plans, ServerEnvironment environment,
                                  const std::optional<UserSessionExtended>& session);
