#include "service/plugins/billing/stripe/hosted_pages.h"

#include "lib/log/log.h"
#include "service/plugins/billing/common/checkout_form.h"

using namespace billing_errors;

static Result<void> check_customer_id(std::string_view id) {
  if (id.starts_with("cus_")) return {};
  return fail("not a Stripe customer id: " + quoted_text(id));
}

static Result<std::string, NamedError> resolve(const FrontEndUrl& front_end_url, std::string_view path) {
  auto url = front_end_url(path);
  if (url) return *std::move(url);
  log_error("Can't determine the URL to which Stripe should send the user back: {}", url.error().debug());
  return fail(server_error);
}

static std::optional<std::string> usable_customer_id(const UserMetadata& user) {
  const auto& id = user.maybe_existing_stripe_customer_id;
  if (!id) return std::nullopt;
  auto checked = check_customer_id(*id);
  if (checked) return id;
  log_warn("Error parsing user's ({}) supposed existing stripe customer id: {}", user.user_token,
           checked.error().debug());
  return std::nullopt;
}

Result<std::string, NamedError> stripe_create_checkout_session_shared(
    const StripeConfig& config, Transactor db, const FrontEndUrl& front_end_url, const UserMetadata& user,
    const std::string& price_id, const std::optional<std::string>& maybe_tolt_referral) {
  log_error("Subscriptions: {}", debug(user.existing_subscriptions));
  if (!user.existing_subscriptions.empty()) return fail(user_already_has_plan);
  auto success_url = TRY(resolve(front_end_url, config.checkout_success_path));
  auto cancel_url = TRY(resolve(front_end_url, config.checkout_cancel_path));
  auto session =
      open_checkout(config.client, db,
                    {.mode = CheckoutMode::Subscription,
                     .price_id = price_id,
                     .success_url = success_url,
                     .cancel_url = cancel_url,
                     .metadata = {user.user_token, user.maybe_username, user.maybe_email, maybe_tolt_referral},
                     .maybe_customer_id = usable_customer_id(user)});
  if (!session) {
    log_error("Error: {}", session.error().debug());
    return fail(stripe_error);
  }
  if (!session->url) return fail(server_error);
  return *session->url;
}

Result<std::string, NamedError> stripe_create_customer_portal_session_shared(
    const StripeConfig& config, const FrontEndUrl& front_end_url, const UserMetadata& user,
    const std::optional<std::string>& maybe_portal_config_id) {
  const auto& customer_id = user.maybe_existing_stripe_customer_id;
  if (!customer_id) {
    log_error("No stripe customer ID to create a portal with");
    return fail(invalid_session);
  }
  if (auto checked = check_customer_id(*customer_id); !checked) {
    log_error("Problem constructing user's stripe customer id: {}", checked.error().debug());
    return fail(server_error);
  }
  auto return_url = TRY(resolve(front_end_url, config.portal_return_path));
  auto session = config.client.create_portal_session(
      {{"customer", *customer_id},
       {"configuration", maybe_portal_config_id.value_or(config.default_portal_config_id)},
       {"return_url", return_url}});
  if (session) return session->url;
  log_error("Stripe billing portal error: {}", session.error().debug());
  return fail(stripe_error);
}
