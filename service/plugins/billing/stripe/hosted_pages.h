#pragma once
// Opens the pages at Stripe to which the voice site sends its users. The webhook is notified of what they do there.
#include "service/plugins/billing/common/user_metadata.h"
#include "service/plugins/billing/stripe/stripe_config.h"

namespace billing_errors {
inline const NamedError invalid_session{401, "InvalidSession"}, plan_not_found{404, "PlanNotFound"},
    server_error{500, "ServerError"}, stripe_error{500, "StripeError"},
    user_already_has_plan{400, "UserAlreadyHasPlan"};
}

// Returns the full URL of a path on the web site from which the caller came.
using FrontEndUrl = std::function<Result<std::string>(std::string_view path)>;

// Both functions return the URL of the page.
Result<std::string, NamedError> stripe_create_checkout_session_shared(
    const StripeConfig& config, Transactor db, const FrontEndUrl& front_end_url, const UserMetadata& user,
    const std::string& price_id, const std::optional<std::string>& maybe_tolt_referral);
Result<std::string, NamedError> stripe_create_customer_portal_session_shared(
    const StripeConfig& config, const FrontEndUrl& front_end_url, const UserMetadata& user,
    const std::optional<std::string>& maybe_portal_config_id);
