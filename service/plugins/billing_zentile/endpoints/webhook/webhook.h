#pragma once
// Turns what Stripe reports of the creative tool's customers into credits and subscriptions. All that an event does is
// committed together with its row in the log of events, so a payment counts once however often it is delivered.
#include "lib/pager/pager.h"
#include "service/plugins/billing_zentile/configs/zentile_stripe_config.h"

Result<void, StripeWebhookError> handle_stripe_zentile_webhook(const ZentileStripeConfig& config,
                                                               const mysql::Pool& mysql, const Pager& pager,
                                                               const http::Request& request, std::string_view body);
