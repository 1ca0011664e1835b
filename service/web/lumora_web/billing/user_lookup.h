#pragma once
// Looks up what billing needs to know about a caller. This reads the database instead of the cache, so that a payment
// takes effect at once. Failures are logged.
#include "service/plugins/billing/common/user_metadata.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/session/session_checker.h"

// Returns banned users, too, because they must be able to cancel their subscriptions.
Result<std::optional<UserMetadata>> lookup_user_from_http_request(const Call& call);
Result<UserMetadata, CommonWebError> require_billing_user(const Call& call);

// Use this for handlers that send requests to Stripe. Fails with 429 if the user has caused too many of them, because
// Stripe would otherwise reject the requests for all buyers.
Result<void, CommonWebError> limit_stripe_calls(const Call& call);
template <class Handler>
http::Response answer_with_stripe_limit(Call& call, Handler handler) {
  auto admitted = limit_stripe_calls(call);
  return admitted ? answer(call, handler) : admitted.error().error_response();
}

Result<std::optional<mysql_queries::OwnerSubscription>> find_active_subscription(const Call& call,
                                                                                 const UserToken& user,
                                                                                 PaymentsNamespace payments_namespace);
