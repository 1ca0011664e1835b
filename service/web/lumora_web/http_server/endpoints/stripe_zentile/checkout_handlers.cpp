#include "lib/random/usernames.h"
#include "lib/runtime/anonymous_callers.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "service/plugins/billing_zentile/endpoints/checkout.h"
#include "service/web/lumora_web/billing/user_lookup.h"
#include "service/web/lumora_web/http_server/endpoints/accounts/new_account.h"
#include "service/web/lumora_web/http_server/endpoints/stripe_zentile/plan_choice.h"
#include "service/web/lumora_web/http_server/session/ended_session.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"
#include "service/web/lumora_web/state/stripe_accounts.h"

using mysql_queries::CreateAccountError, mysql_queries::GenericCreateAccountArgs;

namespace {

struct StripeZentileCheckoutResponse {
  bool success = true;
  std::string stripe_checkout_redirect_url;
};

Buyer buyer_of(const Call& call, const UserMetadata& user,
               const std::optional<mysql_queries::OwnerSubscription>& subscription) {
  return {.metadata = {user.user_token, user.maybe_username, user.maybe_email},
          .maybe_customer_id = subscription ? subscription->stripe_customer_id
                                            : find_linked_customer(call.server.mysql, user.user_token)};
}

// ---- Credit packs ----

struct StripeZentileCreateCreditsPackCheckoutRequest {
  std::optional<ZentileCreditsPackSlug> credits_pack;
};

Result<StripeZentileCheckoutResponse, CommonWebError> create_credits_pack_checkout(
    Call& call, StripeZentileCreateCreditsPackCheckoutRequest request) {
  if (!request.credits_pack) return fail(CommonWebError::bad_input("no credits pack supplied"));
  const auto& config = call.server.stripe->zentile;
  auto user = TRY(require_billing_user(call));
  auto subscription = TRY(find_active_subscription(call, user.user_token, PaymentsNamespace::Zentile));
  auto url = TRY(create_credits_pack_checkout_session(
      config, call.server.mysql, config.catalogue.price_id(*request.credits_pack), buyer_of(call, user, subscription)));
  return StripeZentileCheckoutResponse{.stripe_checkout_redirect_url = url};
}

// ---- Plans ----

Result<std::string, CommonWebError> price_of(const Call& call, const PlanChoice& choice) {
  TRY(choice.require_both());
  return call.server.stripe->zentile.catalogue.price_id(*choice.plan, *choice.cadence);
}

Result<std::string, CommonWebError> subscription_checkout_url(const Call& call, const UserMetadata& user,
                                                              const std::string& price_id) {
  if (TRY(find_active_subscription(call, user.user_token, PaymentsNamespace::Zentile)))
    return fail(
        CommonWebError::bad_input("user already has an active subscription plan; use the portal to update the plan"));
  return TRY(create_subscription_checkout_session(call.server.stripe->zentile, call.server.mysql, price_id,
                                                  buyer_of(call, user, std::nullopt)));
}

Result<StripeZentileCheckoutResponse, CommonWebError> create_subscription_checkout(Call& call, PlanChoice request) {
  auto price_id = TRY(price_of(call, request));
  auto user = TRY(require_billing_user(call));
  auto url = TRY(subscription_checkout_url(call, user, price_id));
  return StripeZentileCheckoutResponse{.stripe_checkout_redirect_url = url};
}

// ---- Plans, also for visitors, who get a new account ----

struct StripeZentileCreateSubscriptionCheckoutWithUserSignupRequest {
  reflect::Flattened<PlanChoice> choice;
  reflect::Flattened<ReferralFields> referral;
};

struct UserDetails {
  std::string username, display_name;
};
struct SessionDetails {
  std::string signed_session;
};
struct StripeZentileCreateSubscriptionCheckoutWithUserSignupResponse {
  bool success = true;
  std::string stripe_checkout_redirect_url;
  std::optional<UserDetails> generated_user;
  std::optional<SessionDetails> session;
};
using SignupResponse = StripeZentileCreateSubscriptionCheckoutWithUserSignupResponse;

// Returns an account without a password. Its email address is a placeholder until the first invoice contains the real
// one.
GenericCreateAccountArgs temporary_account(const Call& call, const SignupReferral& referral) {
  auto account = new_account(call, UserSignupMethod::StripeCheckout, referral);
  account.email_address = generate_random_synthetic_email();
  account.maybe_feature_flags =
      UserSessionFeatureFlags{{UserFeatureFlag::Studio, UserFeatureFlag::VideoStyleTransfer}}.maybe_serialize_string();
  auto& source = account.maybe_signup_source;
  if (source == UserSignupSource::ZentileGetWeb) source = UserSignupSource::ZentileGetS;
  if (source == UserSignupSource::ZentileAiWeb) source = UserSignupSource::ZentileAiS;
  return account;
}

Result<UserToken> create_account(const Call& call, GenericCreateAccountArgs& account) {
  constexpr int attempts = 3;
  auto created = create_account_with_random_username(call.server.mysql, account, attempts);
  if (created) return created->token;
  if (created.error() == CreateAccountError::UsernameIsTaken)
    log_error("Could not generate user token after several attempts");
  else log_warn("error creating account for a checkout: {}", created.error());
  return fail(fmt::format("could not create an account for the checkout: {}", created.error()));
}

// If Stripe fails, the new account remains, but can't be used.
Result<JsonReply<SignupResponse>> user_creation_case(const Call& call, const std::string& price_id,
                                                     const ReferralFields& referral_fields) {
  if (!runtime::may_call_third_parties())
    return fail("anonymous callers at the buyer's address have sent too many requests to third parties");
  log_info("Creating new user, then creating checkout session...");
  auto referral = find_referral(call, referral_fields);
  auto account = temporary_account(call, referral);
  auto user = TRY(create_account(call, account));
  auto session =
      TRY(mysql_queries::log_failure(LogLevel::Warn, "error creating user session",
                                     mysql_queries::create_user_session(call.server.mysql, user, account.ip_address)));
  auto url = TRY(create_subscription_checkout_session(call.server.stripe->zentile, call.server.mysql, price_id,
                                                      {.metadata = {user}}));
  record_referral(call, user, referral);
  call.server.session_checker.try_delete_session_cache(call.request);
  log_info("delevering response for new user...");

  auto cookie = call.server.session_cookies.create_cookie(session.text, user.text, call.request);
  if (!cookie) {
    log_error("Error creating session cookie: {}", cookie.error().debug());
    return fail(cookie.error());
  }
  JsonReply response(SignupResponse{.stripe_checkout_redirect_url = url,
                                    .generated_user = {{account.username, account.display_name}},
                                    .session = {{cookie->value}}});
  response.headers.add("Set-Cookie", cookie->to_set_cookie());
  return response;
}

Result<JsonReply<SignupResponse>, CommonWebError> create_subscription_checkout_with_user_signup(
    Call& call, StripeZentileCreateSubscriptionCheckoutWithUserSignupRequest request) {
  auto price_id = TRY(price_of(call, request.choice));
  auto user = TRY(lookup_user_from_http_request(call));
  if (!user) {
    TRY(reject_ended_session(call));
    TRY(reject_program(call));
    return TRY(user_creation_case(call, price_id, request.referral));
  }
  log_info("Creating checkout session for user: {}", user->user_token);
  auto url = TRY(subscription_checkout_url(call, *user, price_id));
  call.server.session_checker.try_delete_session_cache(call.request);
  log_info("delevering response for existing user...");
  return SignupResponse{.stripe_checkout_redirect_url = url};
}

}  // namespace

http::Response stripe_zentile_create_credits_pack_checkout_handler(Call& call) {
  return answer_with_stripe_limit(call, create_credits_pack_checkout);
}
http::Response stripe_zentile_create_subscription_session_handler(Call& call) {
  return answer_with_stripe_limit(call, create_subscription_checkout);
}
http::Response stripe_zentile_create_subscription_checkout_with_user_signup_handler(Call& call) {
  return answer_with_stripe_limit(call, create_subscription_checkout_with_user_signup);
}
