#pragma once
// Each gives the address of a page at Stripe on which a subscriber does one thing. The webhook hears what was done.
#include "schema/database/mysql_queries/queries/users/user_subscriptions/user_subscriptions.h"
#include "service/plugins/billing_zentile/configs/zentile_stripe_config.h"

using mysql_queries::OwnerSubscription;

Result<std::string> portal_to_manage_plan(const ZentileStripeConfig& config, const OwnerSubscription& subscription);
Result<std::string> portal_to_cancel_plan(const ZentileStripeConfig& config, const OwnerSubscription& subscription);
Result<std::string> portal_to_update_payment_method(const ZentileStripeConfig& config,
                                                    const OwnerSubscription& subscription);
Result<std::string> portal_to_switch_plan(const ZentileStripeConfig& config, const OwnerSubscription& subscription,
                                          ZentileSubscriptionSlug plan, PlanBillingCadence cadence);
