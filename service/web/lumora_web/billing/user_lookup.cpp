/*
 * Turns the session behind a request into the user data that billing works with, and guards the
 * handlers that need it. An anonymous caller is a normal result of the plain lookup and becomes an
 * error only in require_billing_user, which builds on it. The rate limit and the subscription
 * query stand apart from that lookup and can be used without it.
 */
#include "service/web/lumora_web/billing/user_lookup.h"

#include "lib/time/time.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

Result<std::optional<UserMetadata>> lookup_user_from_http_request(const Call& call) {
  auto found = call.server.session_checker.maybe_get_user_session_extended(call.request);
  // The result wraps an optional, so there are two checks: a failed lookup is an error, an empty
  // optional means that nobody is logged in. The detailed error text goes to the warning, the
  // display text to the error line.
  if (!found) {
    log_warn("Session checker error: {}", found.error().debug());
    log_error("Error looking up user: {}", found.error().display());
    return fail(found.error());
  }
  if (!*found) return std::nullopt;
  const auto& session = **found;
  UserMetadata user{.user_token = session.user_token,
                    .maybe_username = session.username,
                    .maybe_email = session.email_address,
                    .maybe_existing_stripe_customer_id = session.maybe_stripe_customer_id,
                    .maybe_loyalty_program_key = session.maybe_loyalty_program_key};
  auto now = utc_now();
  // Expired plans stay out of the list. The comparison is strict, so a plan that expires exactly
  // now no longer counts.
  for (const auto& plan : session.subscription_plans)
    if (plan.subscription_expires_at > now)
      user.existing_subscriptions.push_back({plan.subscription_namespace, plan.subscription_product_slug});
  return user;
}

Result<UserMetadata, CommonWebError> require_billing_user(const Call& call) {
  auto user = TRY(lookup_user_from_http_request(call));
  if (!user) return fail(CommonWebError::NotAuthorized);
  return *std::move(user);
}

Result<void, CommonWebError> limit_stripe_calls(const Call& call) {
  const auto& limiter = call.server.rate_limiters.api_high_priority;
  auto user = find_user_session(call).value_or(std::nullopt);  // anonymous callers have a different limit
  // The bypass is tested before the limiter is called, so a bypassing request doesn't use up the
  // user's allowance. The key is built from the user token, so all sessions of a user share one
  // count.
  if (user && !limiter.is_bypassed_by(call.request)) TRY(limiter.rate_limit_client("buyer:" + user->user_token.text));
  return {};
}

// An empty optional is a success and means that the user has no subscription in this namespace;
// other namespaces aren't considered.
Result<std::optional<mysql_queries::OwnerSubscription>> find_active_subscription(const Call& call,
                                                                                 const UserToken& user,
                                                                                 PaymentsNamespace payments_namespace) {
  return TRY(mysql_queries::log_failure(
      LogLevel::Error, fmt::format("Error looking up user's ({}) existing subscription", user),
      mysql_queries::find_subscription_for_owner_user(call.server.mysql, user, payments_namespace)));
}
