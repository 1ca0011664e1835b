/*
 * Loads the plans for sale from a TOML file and chooses the plan that applies to a session.
 * PremiumPlans::read indexes each plan by slug, separately for production and development, and by
 * its Stripe ids, if it has any. get_correct_plan_for_session uses only the slugs; the free and
 * loyalty plans are constants here and aren't in those maps.
 */
#include "service/web/lumora_web/state/premium_plans.h"

#include "lib/time/time.h"
#include "lib/toml/read_toml_file.h"

namespace {

struct PlanForSale {
  std::string slug;
  uint8_t priority_level;
  std::optional<std::string> stripe_product_id, stripe_price_id;
};
struct PlansForSale {
  std::vector<PlanForSale> production, development;
};

// The keepalive for workflows isn't set here, so it stays required even for paid plans.
Plan plan_of(const PlanForSale& sold) {
  return {.slug = sold.slug,
          .stripe_product_id = sold.stripe_product_id,
          .stripe_price_id = sold.stripe_price_id,
          .priority_level = sold.priority_level,
          .plan_class = PaidPlan,
          .requires_keepalive_for_lipsync = false,
          .requires_keepalive_for_video_filters = false,
          .can_remove_lipsync_watermark = true};
}

const Plan logged_out_plan{.slug = "free_logged_out"};
const Plan logged_in_plan{.slug = "free_logged_in", .priority_level = 1};
const Plan contributor_plan{.slug = "murmela_contributor",
                            .priority_level = 1,
                            .plan_class = LoyaltyPlan,
                            .requires_keepalive_for_lipsync = false,
                            .requires_keepalive_for_video_filters = false,
                            .can_remove_lipsync_watermark = true};

}  // namespace

Result<PremiumPlans> PremiumPlans::read(const std::filesystem::path& toml_file) {
  auto for_sale = TRY(read_toml_file_to_struct<PlansForSale>(toml_file));
  PremiumPlans plans;
  auto add = [&](ByText& by_slug, const std::vector<PlanForSale>& sold) {
    for (const auto& entry : sold) {
      auto plan = plan_of(entry);
      // If a slug or Stripe id occurs twice, emplace keeps the first plan.
      by_slug.emplace(plan.slug, plan);
      if (plan.stripe_product_id) plans.by_stripe_product_id.emplace(*plan.stripe_product_id, plan);
      if (plan.stripe_price_id) plans.by_stripe_price_id.emplace(*plan.stripe_price_id, plan);
    }
  };
  add(plans.production_by_slug, for_sale.production);
  add(plans.development_by_slug, for_sale.development);
  return plans;
}

Plan get_correct_plan_for_session(const PremiumPlans& plans, ServerEnvironment environment,
                                  const std::optional<UserSessionExtended>& session) {
  if (!session) return logged_out_plan;
  const auto& by_slug = plans.by_slug(environment);
  // The order of the subscriptions decides: if the first has expired and the next two are active,
  // the second wins. A slug that this environment doesn't sell is skipped.
  for (const auto& subscription : session->subscription_plans)
    if (auto found = by_slug.find(subscription.subscription_product_slug);
        found != by_slug.end() && subscription.subscription_expires_at > utc_now())
      return found->second;
  // The slug of the contributor plan doubles as the loyalty key, so changing it also changes who
  // gets the plan. A missing key never matches and gives the free plan.
  return session->maybe_loyalty_program_key == contributor_plan.slug ? contributor_plan : logged_in_plan;
}
