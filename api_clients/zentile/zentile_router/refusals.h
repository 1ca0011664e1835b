#pragma once
// Errors that explain to clients why a generation can't be ordered.
#include "api_clients/zentile/zentile_router/builders.h"
#include "api_clients/zentile/zentile_router/router_error.h"

namespace zentile_router {

using Strategy = RequestMismatchMitigationStrategy;
using Refusal = std::unexpected<ZentileRouterError>;

Refusal client_error(std::string message);
Refusal impossible_order(std::string message);
Refusal invalid_input(std::string message);
// `value` may also be a sentence that explains a limit.
Refusal unsupported(std::string_view field, std::string_view value);
Refusal unsupported_pair(std::string_view medium, std::string_view model, RouterProvider provider);
Refusal fal_only_supports_urls();
Refusal zentile_only_supports_media_tokens();

// Returns true if values that the model doesn't offer must be rejected instead of replaced.
bool is_strict(const auto& builder) { return builder.request_mismatch_mitigation_strategy == Strategy::ErrorOut; }

RouterResult<void> reject_present(const reflect::Type& builder_type, const void* builder,
                                  std::initializer_list<const void*> options);

// Call this with the options that the builder's model doesn't support. If the builder is strict, it fails for the first
// one that is set.
//   TRY(reject_unsupported_options(builder, builder.speed, builder.pitch));
template <class Builder, class... Options>
RouterResult<void> reject_unsupported_options(const Builder& builder, const std::optional<Options>&... options) {
  if (!is_strict(builder)) return {};
  return reject_present(reflect::type_of<Builder>(), &builder, {&options...});
}

}  // namespace zentile_router
