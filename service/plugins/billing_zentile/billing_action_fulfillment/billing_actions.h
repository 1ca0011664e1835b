#pragma once
// What an event from Stripe means for wallets and subscriptions, with all that is needed to do it.
#include "service/plugins/billing/common/subscription_summary.h"
#include "service/plugins/billing_zentile/configs/product_catalogue.h"

struct CreditsPackPurchase {
  UserToken user_token;
  stripe::PaymentIntent payment;
  CreditsPack product;
  uint64_t quantity;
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
  stripe::Invoice invoice;
};

using ZentileBillingAction = std::variant<CreditsPackPurchase, SubscriptionChanged, SubscriptionPaid>;

// Only ever adds credits, and does so each time it is called: the caller makes sure that a payment comes here once.
Result<void> transactionally_fulfill_zentile_billing_action(mysql::Transaction& transaction,
                                                            const ZentileBillingAction& action,
                                                            const std::string& stripe_event_id);
