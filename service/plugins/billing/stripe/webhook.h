#pragma once
// Keeps the voice site's subscriptions up to date with Stripe. Other events are only stored in the event log.
#include "service/plugins/billing/stripe/stripe_config.h"

// Returns the slug of the plan that is sold as this Stripe product.
using InternalSubscriptionProductLookup = std::function<std::optional<std::string>(std::string_view product_id)>;

Result<void, StripeWebhookError> handle_stripe_webhook(const StripeConfig& config, const mysql::Pool& mysql,
                                                       const InternalSubscriptionProductLookup& find_plan,
                                                       const http::Request& request, std::string_view body);
