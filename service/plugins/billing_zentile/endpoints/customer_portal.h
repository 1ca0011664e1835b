#pragma once
// Each function returns the URL of a page at Stripe on which a subscriber can do one thing. The webhook is notified of
// the result.
#include "schema/database/mysql_queries/queries/users/user_subscriptions/user_subscriptions.h"
#include "service/plugins/billing_zentile/configs/zentile_stripe_config.h"

using mysql_queries::OwnerSubscription;

Result<std::string> portal_to_manage_plan(const ZentileStripeConfig& config, const OwnerSubscription& subscription);
Result<std::string> portal_to_cancel_plan(const ZentileStripeConfig& config, const OwnerSubscription& subscription);
Result<std::string> portal_to_update_payment_method(const ZentileStripeConfig& config,
                                                    const OwnerSubscription& subscription);
Result<std::string> portal_to_switch_plan(const ZentileStripeConfig& config, const OwnerSubscription& subscription,
                                          ZentileSubscriptionSlug plan, PlanBillingCadence cadence);
