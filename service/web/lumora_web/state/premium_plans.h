#pragma once
// Plans determine how soon a user's jobs run, and which options they may use. Users buy a plan, or are given one.
#include <filesystem>
#include <map>

#include "lib/bootstrap/server_environment.h"
#include "service/web/lumora_web/http_server/session/session_checker.h"

enum PlanClass : uint8_t { FreePlan, LoyaltyPlan, PaidPlan };

struct Plan {
  std::string slug;
  std::optional<std::string> stripe_product_id = {}, stripe_price_id = {};
  uint8_t priority_level = 0;  // jobs with a higher priority run first
  PlanClass plan_class = FreePlan;
  // If true, these jobs stop when no client asks for their status any more.
  bool requires_keepalive_for_lipsync = true, requires_keepalive_for_video_filters = true,
       requires_keepalive_for_workflows = true;
  bool can_remove_lipsync_watermark = false;
};

struct PremiumPlans {
  using ByText = std::map<std::string, Plan, std::less<>>;
  ByText production_by_slug, development_by_slug;
  ByText by_stripe_product_id, by_stripe_price_id;  // for both environments

  static Result<PremiumPlans> read(const std::filesystem::path& toml_file);
  const ByText& by_slug(ServerEnvironment environment) const {
    return environment == ServerEnvironment::Production ? production_by_slug : development_by_slug;
  }
};

// Returns the plan of the caller's oldest active subscription. Callers without one get the loyalty plan or a free plan.
Plan get_correct_plan_for_session(const PremiumPlans& plans, ServerEnvironment environment,
                                  const std::optional<UserSessionExtended>& session);
