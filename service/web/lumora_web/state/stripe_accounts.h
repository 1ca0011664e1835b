#pragma once
#include "service/plugins/billing/stripe/stripe_config.h"
#include "service/plugins/billing_zentile/configs/zentile_stripe_config.h"

// Each product line has its own Stripe account.
struct StripeAccounts {
  StripeConfig murmela;
  ZentileStripeConfig zentile;
};
