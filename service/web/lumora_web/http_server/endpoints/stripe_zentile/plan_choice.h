#pragma once
#include "service/plugins/billing_zentile/configs/product_catalogue.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// The fields with which requests choose a plan.
struct PlanChoice {
  std::optional<ZentileSubscriptionSlug> plan;
  std::optional<PlanBillingCadence> cadence;

  Result<void, CommonWebError> require_both() const {
    if (!plan) return fail(CommonWebError::bad_input("no plan supplied"));
    if (!cadence) return fail(CommonWebError::bad_input("no cadence supplied"));
    return {};
  }
};
