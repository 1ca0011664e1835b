/*
 * Checks how a plan file is parsed and how a session is matched to one plan. Each test writes TOML
 * to a temporary file and loads it with PremiumPlans::read. The first test then changes a single
 * session step by step, so its later expectations build on the earlier ones.
 */
#include "service/web/lumora_web/state/premium_plans.h"

#include <gtest/gtest.h>

#include "lib/files/filesys/filesys.h"
#include "lib/files/temporary_file.h"
#include "lib/time/time.h"
#include "tests/testing/test_database.h"

TEST(PremiumPlans, AnActiveSubscriptionTakesPrecedenceOverFreePlans) {
  auto file = must(TemporaryFile::create(R"(
      development = []
      [[production]]
      slug = "plus"
      priority_level = 10
      [[production]]
      slug = "pro"
      priority_level = 20
      stripe_product_id = "prod_1"
      stripe_price_id = "price_1")"));
  auto plans = must(PremiumPlans::read(file.path()));
  EXPECT_EQ(plans.by_stripe_product_id.at("prod_1").slug, "pro");
  // The plus plan has no Stripe ids, so two production plans give one entry here.
  EXPECT_EQ(plans.by_stripe_price_id.size(), 1u);

  auto plan_of = [&](const std::optional<UserSessionExtended>& session,
                     ServerEnvironment environment = ServerEnvironment::Production) {
    return get_correct_plan_for_session(plans, environment, session).slug;
  };
  auto subscription = [](std::string slug, int hours_left) {
    return mysql_queries::ActiveUserSubscription{.subscription_product_slug = std::move(slug),
                                                 .subscription_expires_at = utc_now() + std::chrono::hours(hours_left)};
  };
  UserSessionExtended session{};
  EXPECT_EQ(plan_of(std::nullopt), "free_logged_out");
  EXPECT_EQ(plan_of(session), "free_logged_in");
  session.maybe_loyalty_program_key = "murmela_contributor";
  EXPECT_EQ(plan_of(session), "murmela_contributor");
  // Neither entry counts: plus expired an hour ago, and no plan in the file has the slug
  // "unknown". The loyalty plan therefore stays.
  session.subscription_plans = {subscription("plus", -1), subscription("unknown", 1)};
  EXPECT_EQ(plan_of(session), "murmela_contributor");
  session.subscription_plans.push_back(subscription("pro", 1));
  EXPECT_EQ(plan_of(session), "pro");
  // The development list is empty, so the slug "pro" matches nothing there and the loyalty plan
  // applies again.
  EXPECT_EQ(plan_of(session, ServerEnvironment::Development), "murmela_contributor");
}

TEST(PremiumPlans, OperatorsCanCopyTheExampleInTheDefaultFile) {
  std::istringstream default_file(must(filesys::file_read_bytes("configs/premium_plans.toml")));
  std::string example;
  // Only lines that begin with "#" and three spaces belong to the example. Dropping the "#" leaves
  // an indentation, which TOML ignores.
  for (std::string line; std::getline(default_file, line);)
    if (line.starts_with("#   ")) example += line.substr(1) + "\n";
  auto file = must(TemporaryFile::create(example));
  EXPECT_TRUE(must(PremiumPlans::read(file.path())).production_by_slug.contains("pro"));
}
