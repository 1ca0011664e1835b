/*
 * Attributes payments to users in two stages. Loading fills two maps from the database, ledger
 * entries by Stripe object and users by Stripe customer, and the first stage answers from a
 * payment's own metadata and these maps alone. The second stage is for payments that remain: it
 * queries users by email address and asks Stripe about the customer, remembering each customer's
 * result. Failures while loading are returned to the caller, but failures in the second stage are
 * logged and count as not found.
 */
#include "cli/production/backfill-tool/operations/backfill_user_spend_events/attribution.h"

#include "lib/log/log.h"

// Treats an empty token like a missing one, so that the caller goes on to its next source.
static std::optional<UserToken> user_in(const stripe::Metadata& metadata) {
  auto token = stripe::get_metadata_user_token(metadata);
  return token && !token->empty() ? std::optional(UserToken(*token)) : std::nullopt;
}

static std::optional<UserToken> invoice_metadata_user_token(const stripe::Invoice& invoice) {
  if (auto user = user_in(invoice.metadata)) return user;
  if (auto user = user_in(invoice.subscription_details().metadata)) return user;
  const auto& lines = invoice.lines.value.items();
  // Only the first line is consulted, even if later ones name a user.
  return lines.empty() ? std::nullopt : user_in(lines.front().metadata);
}

// Gives no email address, so a deep search for such a payment depends on its customer.
PayerClues clues_of(const stripe::PaymentIntent& payment) {
  return {payment.id, user_in(payment.metadata), stripe::id_of(payment.customer), std::nullopt};
}

PayerClues clues_of(const stripe::Invoice& invoice) {
  return {*invoice.id, invoice_metadata_user_token(invoice), stripe::id_of(invoice.customer), invoice.customer_email};
}

Result<Attribution> Attribution::load(const mysql::Pool& read_pool, const stripe::StripeApi& stripe, DateTime since) {
  Attribution attribution(read_pool, stripe);
  auto payments = TRY(mysql_queries::backfill_list_zentile_ledger_payments(read_pool, since));
  log_info("Loaded {} ZenTile ledger payment refs (enrichment)", payments.size());
  for (const auto& payment : payments) attribution.ledger_payments_[payment.stripe_object_id] = payment;
  auto links = TRY(mysql_queries::backfill_list_zentile_customer_links(read_pool));
  log_info("Loaded {} ZenTile customer links (fallback attribution)", links.size());
  for (const auto& link : links) attribution.customer_links_[link.stripe_customer_id] = link.user_token;
  return attribution;
}

const mysql_queries::LedgerPaymentRef* Attribution::ledger_entry_for(const std::string& stripe_object_id) const {
  auto found = ledger_payments_.find(stripe_object_id);
  return found == ledger_payments_.end() ? nullptr : &found->second;
}

std::optional<UserToken> Attribution::resolve_user(const PayerClues& clues) const {
  if (clues.maybe_metadata_user_token) return clues.maybe_metadata_user_token;
  // A ledger entry settles the matter: its owner is returned without a look at the customer's
  // link.
  if (const auto* entry = ledger_entry_for(clues.stripe_object_id)) return entry->owner_user_token;
  if (!clues.maybe_customer_id) return std::nullopt;
  auto link = customer_links_.find(*clues.maybe_customer_id);
  return link == customer_links_.end() ? std::nullopt : std::optional(link->second);
}

std::optional<UserToken> Attribution::lookup_user_token_by_email(const std::optional<std::string>& email) const {
  if (!email) return std::nullopt;
  auto user = mysql_queries::backfill_get_user_token_by_email(read_pool_, *email);
  if (!user) log_warn("deep attribution: email lookup for {} failed: {}", quoted_text(*email), debug(user.error()));
  // An error becomes nullopt here, so one failed query leaves a payment unattributed instead of
  // ending the backfill.
  return user.value_or(std::nullopt);
}

std::optional<UserToken> Attribution::user_of_customer(const std::string& customer_id) const {
  auto customer = stripe_.retrieve_customer(customer_id);
  if (!customer) log_warn("deep attribution: retrieve customer {} failed: {}", customer_id, customer.error().debug());
  if (!customer || customer->deleted) return std::nullopt;
  if (auto user = user_in(customer->metadata)) return user;
  return lookup_user_token_by_email(customer->email);
}

std::optional<UserToken> Attribution::deep_resolve_user(const PayerClues& clues) {
  if (auto user = lookup_user_token_by_email(clues.maybe_email)) return user;
  if (!clues.maybe_customer_id) return std::nullopt;
  // Inserts nullopt for a customer seen for the first time, and only then is Stripe asked. A
  // customer without a user keeps the nullopt, so failures aren't retried either.
  auto [cached, is_new] = customer_cache_.try_emplace(*clues.maybe_customer_id);
  if (is_new) cached->second = user_of_customer(cached->first);
  return cached->second;
}
