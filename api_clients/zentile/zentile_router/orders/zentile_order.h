#pragma once
#include "api_clients/zentile/zentile_router/router.h"
#include "lib/json/json.h"
#include "lib/random/random.h"
#include "schema/zentile_api_defs/omni_gen/requests.h"

namespace zentile_router {

std::string get_or_generate_idempotency_token(const auto& builder) {
  return builder.idempotency_token ? *builder.idempotency_token : generate_random_uuid();
}

// A request record of the unified API as JSON, for that API's road of the medium. Some can be priced but not sent.
GenerationRequest zentile_request(CommonModelClass medium, std::string record, GenerationCostEstimate cost,
                                  RouterResult<void> is_sendable = {});

}  // namespace zentile_router
