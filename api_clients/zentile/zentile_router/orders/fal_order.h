#pragma once
#include "api_clients/fal_client/fal_input.h"
#include "api_clients/zentile/zentile_router/router.h"

namespace zentile_router {

// Use Typed for new models. The two older forms fail if the client has no webhook address. If fal rejects an OlderVideo
// because our balance is spent, the error is a Provider error instead of a ProviderBillingError.
enum class FalForm : uint8_t { Typed, OlderImage, OlderVideo };

// Creates a request to fal. It has the price from the input's row, unless `cents` is set.
GenerationRequest fal_request(FalInput input, FalForm form = FalForm::Typed, std::optional<uint64_t> cents = {});

}  // namespace zentile_router
