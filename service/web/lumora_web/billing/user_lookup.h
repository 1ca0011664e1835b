#pragma once
// What the billing needs to know of a caller, as the database has it now: a payment shows at once. Failures are logged.
#include "service/plugins/billing/common/user_metadata.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/session/session_checker.h"

// Banned users are found too: they must be able to cancel.
Result<std::optional<UserMetadata>> lookup_user_from_http_request(const Call& call);
Result<UserMetadata, CommonWebError> require_billing_user(const Call& call);

// For handlers that have Stripe asked, which refuses all buyers when one has it asked too often. Such a one gets 429.
Result<void, CommonWebError> limit_stripe_calls(const Call& call);
template <class Handler>
http::Response answer_with_stripe_limit(Call& call, Handler handler) {
  auto admitted = limit_stripe_calls(call);
  return admitted ? answer(call, handler) : admitted.error().error_response();
}

Result<std::optional<mysql_queries::OwnerSubscription>> find_active_subscription(const Call& call,
                                                                                 const UserToken& user,
                                                                                 PaymentsNamespace payments_namespace);
