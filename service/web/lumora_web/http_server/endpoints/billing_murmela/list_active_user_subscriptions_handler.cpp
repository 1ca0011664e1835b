#include "service/web/lumora_web/billing/user_lookup.h"

namespace {

struct ListActiveUserSubscriptionsResponse {
  bool success = true;
  std::optional<std::string> maybe_loyalty_program;
  std::vector<SubscriptionKey> active_subscriptions;
};

Result<ListActiveUserSubscriptionsResponse, CommonWebError> list_active_user_subscriptions(Call& call) {
  auto user = TRY(require_billing_user(call));
  return ListActiveUserSubscriptionsResponse{.maybe_loyalty_program = std::move(user.maybe_loyalty_program_key),
                                             .active_subscriptions = std::move(user.existing_subscriptions)};
}

}  // namespace

http::Response list_active_user_subscriptions_handler(Call& call) {
  return answer(call, list_active_user_subscriptions);
}
