// The voice site's checkout and customer portal at Stripe. Each has two endpoints: one for scripts, which returns the
// URL of the page, and one for links, which redirects to it.
#include "service/plugins/billing/stripe/hosted_pages.h"
#include "service/web/lumora_web/billing/user_lookup.h"
#include "service/web/lumora_web/state/server_state.h"
#include "service/web/lumora_web/state/stripe_accounts.h"

namespace {

using namespace billing_errors;
using Redirect = Result<http::Response, NamedError>;

struct CreateCheckoutSessionRequest {
  std::optional<std::string> internal_plan_key, maybe_tolt_referral;
};
struct CreateCheckoutSessionQuery {
  std::optional<std::string> product, maybe_tolt_referral;
};
struct CreateCheckoutSessionSuccessResponse {
  bool success = true;
  std::string stripe_checkout_redirect_url;
};

struct CreatePortalSessionRequest {
  std::optional<std::string> portal_config_id;
};
struct CreatePortalSessionSuccessResponse {
  bool success = true;
  std::string stripe_portal_redirect_url;
};

Result<UserMetadata, NamedError> require_user(const Call& call) {
  auto user = lookup_user_from_http_request(call);
  if (!user) return fail(server_error);
  if (!*user) return fail(invalid_session);
  return **std::move(user);
}

FrontEndUrl front_end_of(const Call& call) {
  return [&call](std::string_view path) {
    return call.server.url_redirector.frontend_redirect_url_for_path(call.server.server_environment, call.request,
                                                                     path);
  };
}

http::Response redirect_to(std::string url) { return {.status = 302, .headers = {{"Location", std::move(url)}}}; }

// ---- Checkout ----

http::Response no_plan_key() { return json_response(R"({"BadRequest":{"reason":"no product key supplied"}})", 400); }

Result<std::string, NamedError> checkout_url(const Call& call, const std::string& plan_key,
                                             const std::optional<std::string>& maybe_tolt_referral) {
  const auto& plans = call.server.premium_plans.by_slug(call.server.server_environment);
  auto plan = plans.find(plan_key);
  if (plan == plans.end() || !plan->second.stripe_product_id || !plan->second.stripe_price_id)
    return fail(plan_not_found);
  auto user = TRY(require_user(call));
  auto url =
      TRY(stripe_create_checkout_session_shared(call.server.stripe->murmela, call.server.mysql, front_end_of(call),
                                                user, *plan->second.stripe_price_id, maybe_tolt_referral));
  call.server.session_checker.try_delete_session_cache(call.request);
  return url;
}

Result<JsonReply<CreateCheckoutSessionSuccessResponse>, NamedError> create_checkout_session(
    Call& call, CreateCheckoutSessionRequest request) {
  if (!request.internal_plan_key) return no_plan_key();
  auto url = TRY(checkout_url(call, *request.internal_plan_key, request.maybe_tolt_referral));
  return CreateCheckoutSessionSuccessResponse{.stripe_checkout_redirect_url = url};
}

Redirect redirect_to_checkout(Call& call, Query<CreateCheckoutSessionQuery> query) {
  if (!query->product) return no_plan_key();
  return redirect_to(TRY(checkout_url(call, *query->product, query->maybe_tolt_referral)));
}

// ---- Customer portal ----

Result<std::string, NamedError> portal_url(const Call& call, const CreatePortalSessionRequest& request) {
  call.server.session_checker.try_delete_session_cache(call.request);
  auto user = TRY(require_user(call));
  return stripe_create_customer_portal_session_shared(call.server.stripe->murmela, front_end_of(call), user,
                                                      request.portal_config_id);
}

Result<CreatePortalSessionSuccessResponse, NamedError> create_portal_session(Call& call,
                                                                             CreatePortalSessionRequest request) {
  auto url = TRY(portal_url(call, request));
  return CreatePortalSessionSuccessResponse{.stripe_portal_redirect_url = url};
}

Redirect redirect_to_portal(Call& call, Query<CreatePortalSessionRequest> query) {
  return redirect_to(TRY(portal_url(call, *query)));
}

}  // namespace

http::Response stripe_create_checkout_session_json_handler(Call& call) {
  return answer_with_stripe_limit(call, create_checkout_session);
}
http::Response stripe_create_checkout_session_redirect_handler(Call& call) {
  return answer_with_stripe_limit(call, redirect_to_checkout);
}
http::Response stripe_create_customer_portal_session_json_handler(Call& call) {
  return answer_with_stripe_limit(call, create_portal_session);
}
http::Response stripe_create_customer_portal_session_redirect_handler(Call& call) {
  return answer_with_stripe_limit(call, redirect_to_portal);
}
