/*
 * Collects a user's Stripe customer IDs for moderators, each with a link to its page in the Stripe
 * dashboard. The IDs come from two queries, one for customer links and one for subscriptions, and
 * each entry tells which of them it came from.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user_stripe_customer_links/user_stripe_customer_links.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"
#include "service/web/lumora_web/state/stripe_accounts.h"

using mysql_queries::log_failure;

namespace {

enum class ModeratorStripeCustomerIdSource : uint8_t { CustomerLink, Subscription };
// The words must follow the order of the enumerators, since they are what the reply shows as the
// source.
constexpr auto words_of(ModeratorStripeCustomerIdSource) { return words("customer_link", "subscription"); }

struct ModeratorUserStripeCustomerIdEntry {
  std::string stripe_customer_id;
  PaymentsNamespace payments_namespace;
  ModeratorStripeCustomerIdSource source;
  std::string stripe_dashboard_url;
};

struct ModeratorGetUserStripeCustomerIdsResponse {
  bool success = true;
  std::vector<ModeratorUserStripeCustomerIdEntry> customer_ids;
};

// Builds the entry by position, so the order of the members matters. The dashboard address
// contains the Stripe account as well as the customer, because the two payment namespaces use
// different accounts.
ModeratorUserStripeCustomerIdEntry entry_of(const StripeAccounts& accounts, const std::string& customer,
                                            PaymentsNamespace payments_namespace,
                                            ModeratorStripeCustomerIdSource source) {
  // Any namespace other than Murmela gets the zentile account, so a new namespace would need its
  // own case here.
  const auto& account =
      payments_namespace == PaymentsNamespace::Murmela ? accounts.murmela.account_id : accounts.zentile.account_id;
  return {customer, payments_namespace, source,
          fmt::format("https://dashboard.stripe.com/{}/customers/{}", account, customer)};
}

// A customer ID that is known from both sources is listed twice.
Result<ModeratorGetUserStripeCustomerIdsResponse, CommonWebError> moderator_get_user_stripe_customer_ids(
    Call& call, PathToken<UserToken> user) {
  using enum ModeratorStripeCustomerIdSource;
  TRY(require_moderator(call));
  const auto& server = call.server;
  // Both queries must succeed before the reply is built. If either fails, the moderator gets an
  // error and not a partial list.
  auto links = TRY(log_failure(LogLevel::Warn, "moderator_get_user_stripe_customer_ids customer link query error",
                               mysql_queries::list_user_stripe_customer_links_for_user(server.mysql, user)));
  auto subscriptions =
      TRY(log_failure(LogLevel::Warn, "moderator_get_user_stripe_customer_ids subscription query error",
                      mysql_queries::list_stripe_customer_ids_for_user_subscriptions(server.mysql, user)));
  ModeratorGetUserStripeCustomerIdsResponse response;
  // Customer links come first and subscriptions after them, each in the order of its query.
  for (const auto& link : links)
    response.customer_ids.push_back(
        entry_of(*server.stripe, link.stripe_customer_id, link.payments_namespace, CustomerLink));
  for (const auto& row : subscriptions)
    response.customer_ids.push_back(
        entry_of(*server.stripe, row.stripe_customer_id, row.subscription_namespace, Subscription));
  return response;
}

}  // namespace

http::Response moderator_get_user_stripe_customer_ids_handler(Call& call) {
  return answer(call, moderator_get_user_stripe_customer_ids);
}
