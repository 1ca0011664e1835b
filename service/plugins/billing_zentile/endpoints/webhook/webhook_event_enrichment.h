#pragma once
// Finds out what an event means, and asks Stripe for what it doesn't tell. The database is not touched.
#include "service/plugins/billing_zentile/billing_action_fulfillment/billing_actions.h"
#include "service/plugins/billing_zentile/configs/zentile_stripe_config.h"

struct EnrichedWebhookEvent {
  StripeEventOutcome event_log_summary;
  std::optional<ZentileBillingAction> maybe_billing_action = {};
};
Result<EnrichedWebhookEvent, StripeWebhookError> handle_webhook_event_enrichment(const ZentileStripeConfig& config,
                                                                                 const stripe::Event& event);

// How the log names an event.
inline std::string descriptor_of(const stripe::Event& event) { return fmt::format("{} ({})", event.type, event.id); }
