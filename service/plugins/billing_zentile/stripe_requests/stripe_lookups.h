#pragma once
// Looks up at Stripe what its events don't contain.
#include "api_clients/stripe_client/stripe_client.h"
#include "service/plugins/billing/common/subscription_summary.h"

struct PurchaseSummary {
  std::string stripe_product_id;
  uint64_t quantity;
  bool has_invoice;
  std::optional<std::string> maybe_email;  // which the buyer entered at Stripe
};
// Returns what was bought in the checkout that led to the payment.
Result<PurchaseSummary> stripe_lookup_purchase_from_payment_intent_success(const stripe::StripeApi& client,
                                                                           const std::string& payment_intent_id);

// Returns whether the payment was made in a checkout without an invoice, which only packs have. The first payment of a
// plan has an invoice, and a renewal has no checkout.
Result<bool> stripe_lookup_is_pack_payment(const stripe::StripeApi& client, const std::string& payment_intent_id);

// Returns the current state of the subscription, with the plan of its first item.
Result<SubscriptionSummary> stripe_lookup_subscription_from_subscription_id(const stripe::StripeApi& client,
                                                                            const std::string& subscription_id);
