#pragma once
// Converts events about the creative tool's customers into credits and subscriptions. All changes of an event are
// committed together with its row in the event log, so a payment counts once, however often it is delivered.
#include "lib/pager/pager.h"
#include "service/plugins/billing_zentile/configs/zentile_stripe_config.h"

Result<void, StripeWebhookError> handle_stripe_zentile_webhook(const ZentileStripeConfig& config,
                                                               const mysql::Pool& mysql, const Pager& pager,
                                                               const http::Request& request, std::string_view body);
