#pragma once
// What an event from Stripe means for wallets and subscriptions, with all that is needed to do it.
#include "api_clients/stripe_client/stripe_webhook.h"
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

// Only ever adds credits, and once for each payment, however many events Stripe makes of it.
Result<void> transactionally_fulfill_zentile_billing_action(mysql::Transaction& transaction,
                                                            const ZentileBillingAction& action,
                                                            const stripe::Event& event, bool was_handled_before);
