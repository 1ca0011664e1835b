#pragma once
#include "service/plugins/billing/stripe/stripe_config.h"
#include "service/plugins/billing_zentile/configs/zentile_stripe_config.h"

// Each product line has an account of its own.
struct StripeAccounts {
  StripeConfig murmela;
  ZentileStripeConfig zentile;
};
