#pragma once
#include "api_clients/zentile/zentile_router/router.h"
#include "lib/json/json.h"
#include "lib/random/random.h"
#include "schema/zentile_api_defs/omni_gen/requests.h"

namespace zentile_router {

std::string get_or_generate_idempotency_token(const auto& builder) {
  return builder.idempotency_token ? *builder.idempotency_token : generate_random_uuid();
}

// Creates an order for the unified API of another deployment. `record` is the body of the request, as JSON. If
// `is_sendable` is an error, the order has a price, but sending it fails with that error.
GenerationRequest zentile_request(CommonModelClass medium, std::string record, GenerationCostEstimate cost,
                                  RouterResult<void> is_sendable = {});

}  // namespace zentile_router
