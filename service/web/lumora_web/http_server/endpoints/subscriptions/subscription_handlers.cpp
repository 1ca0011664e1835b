/*
 * Answers two requests about a signed-in user's subscriptions: which one is active in a payments
 * namespace, and storing a reason for unsubscribing. Each public handler passes a typed function
 * to answer, which supplies its arguments and turns its Result into the response; TRY leaves early
 * with the error. Both functions start with the session guard that also admits banned users, and
 * take the user token from that session, not from the request.
 */
#include "lib/deprecated/http_server_common/request.h"
#include "schema/database/mysql_queries/queries/unsubscribe_reason/unsubscribe_reason.h"
#include "service/web/lumora_web/billing/user_lookup.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/web_utils/limit_storing.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct SubscriptionInfo {
  UserSubscriptionToken subscription_token;
  PaymentsNamespace namespace_;
  std::string product_slug;
  std::optional<DateTime> next_bill_at, subscription_end_at;  // only one of them is set
};

struct GetSessionSubscriptionResponse {
  bool success = true;
  std::optional<SubscriptionInfo> active_subscription;
};

SubscriptionInfo info_of(const mysql_queries::OwnerSubscription& subscription) {
  // A set maybe_cancel_at wins over maybe_canceled_at. With 2099-01-01 and 2026-01-01 the end is
  // 2099-01-01, and no next bill is reported because an end exists.
  auto end = subscription.maybe_cancel_at ? subscription.maybe_cancel_at : subscription.maybe_canceled_at;
  return {.subscription_token = subscription.token,
          .namespace_ = subscription.subscription_namespace,
          .product_slug = subscription.subscription_product_slug,
          .next_bill_at = end ? std::nullopt : std::optional(subscription.current_billing_period_end_at),
          .subscription_end_at = end};
}

Result<GetSessionSubscriptionResponse, CommonWebError> get_session_subscription(
    Call& call, PathValue<PaymentsNamespace> payments_namespace) {
  auto user = TRY(require_user_session_even_if_banned(call));
  auto subscription = TRY(find_active_subscription(call, user.user_token, payments_namespace));
  // Having no subscription is a success with a null active_subscription, not a 404.
  if (!subscription) return GetSessionSubscriptionResponse{};
  return GetSessionSubscriptionResponse{.active_subscription = info_of(*subscription)};
}

struct SetUnsubscribeReasonRequest {
  std::string reason;
};

Result<SimpleGenericJsonSuccess, CommonWebError> set_unsubscribe_reason(Call& call,
                                                                        SetUnsubscribeReasonRequest request) {
  auto user = TRY(require_user_session_even_if_banned(call));
  // Needs the user, so it follows the session check, and it must precede the insert: when it
  // fails, TRY returns before a row is written.
  TRY(limit_storing(call, user));
  TRY(mysql_queries::insert_unsubscribe_reason(
      call.server.mysql,
      {.user_token = user.user_token, .feedback_reason = request.reason, .ip_address = get_request_ip(call.request)}));
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response get_session_subscription_handler(Call& call) { return answer(call, get_session_subscription); }
http::Response set_unsubscribe_reason_handler(Call& call) { return answer(call, set_unsubscribe_reason); }
