#pragma once
#include "api_clients/fal_client/fal_input.h"
#include "api_clients/zentile/zentile_router/router.h"

namespace zentile_router {

// New models are Typed. The two older forms are refused when the client has no webhook address, and an OlderVideo that
// fal refuses because our balance is spent fails as a Provider error, not as a ProviderBillingError.
enum class FalForm : uint8_t { Typed, OlderImage, OlderVideo };

// At the price of the input's row, unless another is given.
GenerationRequest fal_request(FalInput input, FalForm form = FalForm::Typed, std::optional<uint64_t> cents = {});

}  // namespace zentile_router
