#pragma once
// The first and last steps of the webhooks of both product lines. Stripe delivers an event again unless the response is
// a success.
#include <set>

#include "api_clients/stripe_client/stripe_webhook.h"
#include "lib/webrig_helpers/response_serializers.h"
#include "schema/database/mysql_queries/queries/stripe_webhook_event_logs/stripe_webhook_event_logs.h"

struct StripeWebhookError : NamedError {
  static StripeWebhookError bad_request(std::string text) { return {400, "BadRequest", std::move(text)}; }
  static StripeWebhookError server_error(std::string text) { return {500, "ServerError", std::move(text)}; }
  StripeWebhookError(const DatabaseError& error) : StripeWebhookError(server_error("MySQL error: " + debug(error))) {}
  StripeWebhookError(const Error& error) : StripeWebhookError(server_error("General error: " + error.debug())) {}

 private:
  StripeWebhookError(int status, std::string name, std::string text)
      : NamedError{status, std::move(name), std::move(text)} {}
};
// These functions log the text. fail_delivery() returns a 500, and the others return a 400.
std::unexpected<StripeWebhookError> refuse_delivery(std::string text);
std::unexpected<StripeWebhookError> fail_delivery(std::string text);
std::unexpected<StripeWebhookError> refuse_event(const Error& why);

// Returns the addresses from which Stripe sends events: those in STRIPE_WEBHOOK_IP_ADDRESSES or, without that setting,
// those that Stripe has published.
using StripeWebhookAddresses = std::set<std::string, std::less<>>;
StripeWebhookAddresses stripe_webhook_ip_addresses();

struct WebhookGate {
  const StripeWebhookAddresses& addresses;
  bool admits_localhost;
  std::string_view signing_secret;
  bool prints_refused_bodies = false;
};
// Checks the sender, and reads the event. An address can be forged, so only the signature proves that the event is from
// Stripe.
Result<stripe::Event, StripeWebhookError> receive_event(const WebhookGate& gate, const http::Request& request,
                                                        std::string_view body);

template <class Object>
Result<Object, StripeWebhookError> object_of(const stripe::Event& event) {
  auto object = event.read_object<Object>();
  if (!object) return refuse_event(object.error());
  return *std::move(object);
}

// Returns whether an earlier delivery of the event was handled completely.
Result<bool> is_settled(Transactor db, const stripe::Event& event);

// Data that the event log contains in addition to the event's own data.
struct StripeEventOutcome {
  std::optional<std::string> maybe_user_token, maybe_event_entity_id, maybe_stripe_customer_id;
  bool action_was_taken = false;
  bool should_ignore_retry = false;  // if false, a later delivery is handled again
};
Result<void> log_event(Transactor db, const stripe::Event& event, const StripeEventOutcome& outcome);
