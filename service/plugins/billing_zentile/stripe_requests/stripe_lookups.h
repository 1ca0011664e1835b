#pragma once
// What events don't tell, asked of Stripe.
#include "api_clients/stripe_client/stripe_client.h"
#include "service/plugins/billing/common/subscription_summary.h"

struct PurchaseSummary {
  std::string stripe_product_id;
  uint64_t quantity;
  bool has_invoice;
};
// What was bought in the checkout that led to the payment.
Result<PurchaseSummary> stripe_lookup_purchase_from_payment_intent_success(const stripe::StripeApi& client,
                                                                           const std::string& payment_intent_id);

// As it is now, by its first item.
Result<SubscriptionSummary> stripe_lookup_subscription_from_subscription_id(const stripe::StripeApi& client,
                                                                            const std::string& subscription_id);
