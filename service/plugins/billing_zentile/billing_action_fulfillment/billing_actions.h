#pragma once
// The changes to wallets and subscriptions that events from Stripe cause, with all data that is needed to make them.
#include "api_clients/stripe_client/stripe_webhook.h"
#include "service/plugins/billing/common/subscription_summary.h"
#include "service/plugins/billing_zentile/configs/product_catalogue.h"

struct CreditsPackPurchase {
  UserToken user_token;
  stripe::PaymentIntent payment;
  CreditsPack product;
  uint64_t quantity;
  std::optional<std::string> maybe_email;
};

struct SubscriptionDetails {
  UserToken user_token;
  SubscriptionSummary subscription;
  SubscriptionPlan product;
};

struct SubscriptionChanged {
  SubscriptionEvent change;
  SubscriptionDetails details;
};

struct SubscriptionPaid {
  SubscriptionDetails details;
  SubscriptionPlan paid_plan;  // determines the credits, and nothing else
  stripe::Invoice invoice;
};

using ZentileBillingAction = std::variant<CreditsPackPurchase, SubscriptionChanged, SubscriptionPaid>;

// Makes the changes. Each payment adds its credits only once, however many events Stripe sends about it. No event takes
// credits back, but the new credits of the current plan replace what is left of the last month's.
Result<void> transactionally_fulfill_zentile_billing_action(mysql::Transaction& transaction,
                                                            const ZentileBillingAction& action,
                                                            const stripe::Event& event, bool was_handled_before);

// Sets the monthly credits of each yearly plan whose next month has begun, because Stripe reports only one payment per
// year. Call this regularly. Several servers may do so at the same time.
void refill_yearly_plans(const mysql::Pool& mysql, const ProductCatalogue& catalogue);
