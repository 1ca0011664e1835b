#pragma once
#include "api_clients/fal_client/fal_input.h"
#include "api_clients/zentile/zentile_router/router.h"

namespace zentile_router {

// Models that joined before fal could be polled are sent only with a webhook. The older videos don't tell a refusal
// for lack of money from any other.
enum class FalForm : uint8_t { Typed, OlderImage, OlderVideo };

// At the price of the input's row, unless another is given.
GenerationRequest fal_request(FalInput input, FalForm form = FalForm::Typed, std::optional<uint64_t> cents = {});

}  // namespace zentile_router
