/*
 * Takes a Stripe webhook request from the first checks to its committed effects. The request is
 * checked and parsed, the event is looked up in the database, enriched with data from Stripe, and
 * then claimed, fulfilled and logged in one transaction. The buyer's email address is set last.
 * Calls to Stripe for the enrichment come before the transaction, so it isn't held open while they
 * run. The early lookup is a shortcut; the claim within the transaction decides.
 */
#include "service/plugins/billing_zentile/endpoints/webhook/webhook.h"

#include "lib/log/log.h"
#include "lib/text/text.h"
#include "lib/time/time.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"
#include "service/plugins/billing_zentile/endpoints/webhook/webhook_event_enrichment.h"

static std::unexpected<StripeWebhookError> database_failure(std::string_view what, std::string_view error) {
  // The details go to the log only. The error that is returned has a generic text.
  log_error("{}: {}", what, error);
  return fail(StripeWebhookError::server_error("database error"));
}

// Returns whether the event was handled before. Checking this first saves lookups at Stripe. The connection is back in
// the pool before these lookups begin.
static Result<bool, StripeWebhookError> was_settled_before(const mysql::Pool& mysql, const stripe::Event& event) {
  auto connection = mysql.acquire();
  if (!connection) return database_failure("Could not acquire mysql connection", debug(connection.error()));
  auto settled = is_settled(*connection, event);
  if (settled) return *settled;
  return database_failure(fmt::format("Could not query previous event by ID ({})", descriptor_of(event)),
                          settled.error().debug());
}

static void log_replay(const stripe::Event& event) {
  log_warn("Stripe is replaying event ID={} ; ignoring it since we have already previously handled it.",
           descriptor_of(event));
}

static Result<void, StripeWebhookError> process_enriched_event(mysql::Transaction& transaction,
                                                               const stripe::Event& event,
                                                               const EnrichedWebhookEvent& enriched) {
  // Another delivery of the event may have been settled since `was_settled_before` looked, because
  // the lookups at Stripe take time. So this is asked again before anything is credited.
  auto claimed = TRY(mysql_queries::claim_stripe_webhook_event(transaction, event.id, event.type, event.created));
  if (claimed.is_settled) {
    log_replay(event);
    return {};
  }
  if (const auto& action = enriched.maybe_billing_action) {
    log_info("Billing action being taken for event : {}", descriptor_of(event));
    // An event can get here although it was handled before, as long as it isn't settled. The flag
    // lets the fulfillment tell such a repeat from a first run.
    TRY(transactionally_fulfill_zentile_billing_action(transaction, *action, event, claimed.was_handled_before));
  } else {
    log_info("No billing action to take for event : {}", descriptor_of(event));
  }
  // Events without an action get a row too. The insert comes after the fulfillment, and if it
  // fails, the error leaves the transaction's callback as a failed fulfillment would.
  auto logged = log_event(transaction, event, enriched.event_log_summary);
  if (!logged) return database_failure("Could not insert Stripe webhook event log", logged.error().debug());
  return {};
}

// What the alert to staff needs to know about a payment. `item` is a view, so it must refer to
// text that outlives this struct, such as the literals used below.
struct Purchase {
  std::string_view item;
  UserToken user;
  std::optional<std::string> maybe_email;
  std::string payment;
};

static std::optional<Purchase> purchase_of(const EnrichedWebhookEvent& enriched) {
  const auto& action = enriched.maybe_billing_action;
  if (!action) return std::nullopt;
  // Reading the invoice id relies on `find_subscription_payment`, which fills in the id of the
  // event if the invoice has none.
  if (const auto* plan = std::get_if<SubscriptionPaid>(&*action))
    return Purchase{"plan", plan->details.user_token, plan->invoice.customer_email, "Invoice: " + *plan->invoice.id};
  if (const auto* pack = std::get_if<CreditsPackPurchase>(&*action))
    return Purchase{"pack", pack->user_token, pack->maybe_email, "Payment: " + pack->payment.id};
  // A `SubscriptionChanged` action ends here. It isn't a payment, so it doesn't lead to a change
  // of the email address.
  return std::nullopt;
}

// If the account was created by a checkout, sets its email address to the one that the buyer entered at Stripe. Such an
// account has no password, so the buyer couldn't log in to it without an email address. This fails if the address
// belongs to an older account, whose owner bought the item while logged out. Then staff have to help, so they are
// alerted.
static void maybe_update_user_email(const mysql::Pool& mysql, const Pager& pager,
                                    const EnrichedWebhookEvent& enriched) {
  auto purchase = purchase_of(enriched);
  auto given = purchase ? trim_or_empty(purchase->maybe_email) : std::nullopt;
  if (!given) return;
  const auto& user = purchase->user;
  // Addresses that differ only in case become the same text before they reach the database.
  auto email = to_lower(*given);
  log_info("Attempting to update user email from synthetic value for user {} to: {}", user, email);
  auto updated = mysql_queries::maybe_update_email_from_synthetic_value(mysql, user, email);
  if (updated) return log_info("Updated user email from synthetic value for user {} to: {}", user, email);
  log_error("Error updating user email: {}", StripeWebhookError(updated.error()).display());
  // The payment is committed by now, so the failure is reported to staff and the webhook still
  // succeeds.
  pager.enqueue_page(
      {.title = fmt::format("A customer paid for a {} but can't log in to the account", purchase->item),
       .description = fmt::format(
           "{} bought the {} while logged out. This address could not be set for account {}, which was created at "
           "the checkout, most likely because an older account already uses it.\n\n{}",
           email, purchase->item, user, purchase->payment),
       .error = updated.error(),
       .user_token = user.text});
}

Result<void, StripeWebhookError> handle_stripe_zentile_webhook(const ZentileStripeConfig& config,
                                                               const mysql::Pool& mysql, const Pager& pager,
                                                               const http::Request& request, std::string_view body) {
  WebhookGate gate{.addresses = config.webhook_addresses,
                   .admits_localhost = config.environment == ServerEnvironment::Development,
                   .signing_secret = config.secret_webhook_key,
                   .prints_refused_bodies = true};
  auto event = TRY(receive_event(gate, request, body));
  log_info("Stripe webhook event type: {} ; is production: {}, created at: {}, pending events to be handled: {}",
           descriptor_of(event), event.livemode, format_rfc3339(event.created), event.pending_webhooks);
  if (TRY(was_settled_before(mysql, event))) {
    log_replay(event);
    // A replay counts as a success. Stripe repeats a delivery that gets an error, so refusing it
    // would only bring the event back.
    return {};
  }

  auto enriched = TRY(handle_webhook_event_enrichment(config, event));
  auto processed = mysql.transaction(
      [&](mysql::Transaction& transaction) { return process_enriched_event(transaction, event, enriched); });
  if (!processed) {
    log_error("Error handling Stripe webhook event {} : {}", descriptor_of(event), processed.error().display());
    return processed;
  }
  // This comes after the commit, so an address that is already taken can't undo the purchase.
  maybe_update_user_email(mysql, pager, enriched);
  return {};
}
