#pragma once
// Determines what an event means, and looks up at Stripe what it doesn't contain. Doesn't use the database.
#include "service/plugins/billing_zentile/billing_action_fulfillment/billing_actions.h"
#include "service/plugins/billing_zentile/configs/zentile_stripe_config.h"

struct EnrichedWebhookEvent {
  StripeEventOutcome event_log_summary;
  std::optional<ZentileBillingAction> maybe_billing_action = {};
};
Result<EnrichedWebhookEvent, StripeWebhookError> handle_webhook_event_enrichment(const ZentileStripeConfig& config,
                                                                                 const stripe::Event& event);

// Returns the description of an event in log lines.
inline std::string descriptor_of(const stripe::Event& event) { return fmt::format("{} ({})", event.type, event.id); }
