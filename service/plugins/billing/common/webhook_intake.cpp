#include "service/plugins/billing/common/webhook_intake.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/easyenv/env.h"
#include "lib/log/log.h"
#include "lib/runtime/runtime.h"
#include "lib/text/text.h"
#include "lib/text/utf8.h"
#include "lib/time/time.h"

std::unexpected<StripeWebhookError> refuse_delivery(std::string text) {
  log_error("{}", text);
  return fail(StripeWebhookError::bad_request(std::move(text)));
}

std::unexpected<StripeWebhookError> fail_delivery(std::string text) {
  log_error("{}", text);
  return fail(StripeWebhookError::server_error(std::move(text)));
}

std::unexpected<StripeWebhookError> refuse_event(const Error& why) {
  return refuse_delivery("Could not construct Stripe webhook event: " + why.debug());
}

StripeWebhookAddresses stripe_webhook_ip_addresses() {
  constexpr const char* published =
      "3.18.12.63, 3.69.109.8, 3.120.168.93, 3.130.192.231, 13.235.14.237, 13.235.122.149, 18.211.135.69, "
      "35.154.171.200, 35.157.207.129, 52.15.183.38, 54.88.130.119, 54.88.130.237, 54.187.174.169, 54.187.205.235, "
      "54.187.216.72";
  auto list = trim_or_empty(get_env_string_optional("STRIPE_WEBHOOK_IP_ADDRESSES")).value_or(published);
  StripeWebhookAddresses addresses;
  for (auto address : comma_separated(list)) addresses.insert(plain_ip_address(address).value_or(std::string(address)));
  return addresses;
}

static Result<void> verify_stripe_webhook_ip_address(const WebhookGate& gate, const http::Request& request) {
  auto address = get_request_ip(request);
  if (gate.addresses.contains(address) || (gate.admits_localhost && address == "127.0.0.1")) return {};
  return fail("Not a valid Stripe webhook IP address: " + quoted_text(address));
}

Result<stripe::Event, StripeWebhookError> receive_event(const WebhookGate& gate, const http::Request& request,
                                                        std::string_view body) {
  if (auto verified = verify_stripe_webhook_ip_address(gate, request); !verified)
    return refuse_delivery("Improper client IP address. Error: " + verified.error().debug());
  if (!is_utf8(body)) return refuse_delivery("Could not decode request body to UTF-8: invalid utf-8");
  auto signature = get_request_header_optional(request, "Stripe-Signature").value_or("");
  auto event = stripe::construct_event(body, signature, gate.signing_secret, utc_now());
  if (event) {
    runtime::task_values().caller.user = "Stripe";  // not anonymous, so our requests to Stripe are not limited
    return *std::move(event);
  }
  if (gate.prints_refused_bodies) {
    std::puts(quoted_text(body).c_str());
    std::fflush(stdout);
  }
  return refuse_event(event.error());
}

Result<bool> is_settled(Transactor db, const stripe::Event& event) {
  auto logged = TRY(mysql_queries::get_stripe_webhook_event_log_by_id_with_connection(db, event.id));
  return logged && logged->should_ignore_retry;
}

Result<void> log_event(Transactor db, const stripe::Event& event, const StripeEventOutcome& outcome) {
  return mysql_queries::insert_stripe_webhook_event_log(db,
                                                        {.stripe_event_id = event.id,
                                                         .stripe_event_type = event.type,
                                                         .maybe_stripe_event_entity_id = outcome.maybe_event_entity_id,
                                                         .maybe_stripe_customer_id = outcome.maybe_stripe_customer_id,
                                                         .stripe_event_created_at = event.created,
                                                         .stripe_is_production = event.livemode,
                                                         .maybe_user_token = outcome.maybe_user_token,
                                                         .action_was_taken = outcome.action_was_taken,
                                                         .should_ignore_retry = outcome.should_ignore_retry});
}
