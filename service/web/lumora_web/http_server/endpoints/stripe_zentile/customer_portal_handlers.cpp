#include "service/plugins/billing_zentile/endpoints/customer_portal.h"
#include "service/web/lumora_web/billing/user_lookup.h"
#include "service/web/lumora_web/http_server/endpoints/stripe_zentile/plan_choice.h"
#include "service/web/lumora_web/state/server_state.h"
#include "service/web/lumora_web/state/stripe_accounts.h"

namespace {

struct StripeZentileCustomerPortalRequest {
  std::optional<std::string> portal_config_id;  // clients send it, but the account's default one is always used
};
struct StripeZentileCustomerPortalSwitchPlanRequest {
  reflect::Flattened<StripeZentileCustomerPortalRequest> portal;
  reflect::Flattened<PlanChoice> choice;
};
struct StripeZentileCustomerPortalResponse {
  bool success = true;
  std::string stripe_portal_url;
};
using PortalAnswer = Result<StripeZentileCustomerPortalResponse, CommonWebError>;

Result<OwnerSubscription, CommonWebError> require_subscription(const Call& call) {
  auto user = TRY(require_billing_user(call));
  auto subscription = TRY(find_active_subscription(call, user.user_token, PaymentsNamespace::Zentile));
  if (!subscription) return fail(CommonWebError::bad_input("user has no active subscription"));
  return *std::move(subscription);
}

template <auto open_portal>
PortalAnswer portal_action(Call& call, StripeZentileCustomerPortalRequest) {
  auto subscription = TRY(require_subscription(call));
  auto url = TRY(open_portal(call.server.stripe->zentile, subscription));
  return StripeZentileCustomerPortalResponse{.stripe_portal_url = url};
}

PortalAnswer switch_plan(Call& call, StripeZentileCustomerPortalSwitchPlanRequest request) {
  auto subscription = TRY(require_subscription(call));
  const auto& choice = request.choice;
  TRY(choice.require_both());
  auto url = TRY(portal_to_switch_plan(call.server.stripe->zentile, subscription, *choice.plan, *choice.cadence));
  return StripeZentileCustomerPortalResponse{.stripe_portal_url = url};
}

}  // namespace

http::Response stripe_zentile_customer_portal_cancel_plan_handler(Call& call) {
  return answer_with_stripe_limit(call, portal_action<portal_to_cancel_plan>);
}
http::Response stripe_zentile_customer_portal_manage_plan_handler(Call& call) {
  return answer_with_stripe_limit(call, portal_action<portal_to_manage_plan>);
}
http::Response stripe_zentile_customer_portal_update_payment_method_handler(Call& call) {
  return answer_with_stripe_limit(call, portal_action<portal_to_update_payment_method>);
}
http::Response stripe_zentile_customer_portal_switch_plan_handler(Call& call) {
  return answer_with_stripe_limit(call, switch_plan);
}
