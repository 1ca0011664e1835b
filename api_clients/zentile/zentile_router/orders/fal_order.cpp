/*
 * Turns input for fal into a request that the router can send. fal_request() settles the cost and
 * wraps the input in an order. The order can check the input's lengths without a network request,
 * and sending submits it and returns the ids and URLs from the answer. It has no finalizing step
 * of its own.
 */
#include "api_clients/zentile/zentile_router/orders/fal_order.h"

#include "api_clients/fal_client/fal_client.h"
#include "api_clients/zentile/zentile_router/orders/order.h"

namespace zentile_router {
namespace {

class FalOrder : public Order {
 public:
  FalOrder(FalInput input, FalForm form) : input_(std::move(input)), form_(form) {}

  std::string debug() const override { return input_.debug(); }

  RouterResult<void> check(const DraftContext&) const override {
    if (auto checked = input_.check_lengths(); !checked)
      return fail(ZentileRouterError{ZentileRouterError::Kind::UnusablePrompt, checked.error().message()});
    return {};
  }

  RouterResult<GenerationResponse> send(const RouterClient& client) const override {
    const auto& fal = *TRY(require_account(client.fal, RouterProvider::Fal));
    // Checked before submitting, so nothing reaches fal in this case.
    if (form_ != FalForm::Typed && !fal.webhook_url)
      return client_error(
          "This Fal endpoint only supports webhook dispatch; the caller built RouterFalClient in polling-only mode (no "
          "webhook URL)");
    auto submitted = from_provider("Fal", submit_to_fal(fal, input_));
    // Only the kind changes; the FalError that from_provider() attached stays available to
    // callers.
    if (!submitted && form_ != FalForm::OlderVideo && submitted.error().provider_error<FalError>()->is_billing_error())
      submitted.error().kind = ZentileRouterError::Kind::ProviderBillingError;
    auto submission = TRY(submitted);
    return GenerationResponse{.provider = RouterProvider::Fal,
                              .id = submission.request_id,
                              .gateway_request_id = submission.gateway_request_id,
                              .status_url = submission.status_url,
                              .response_url = submission.response_url};
  }

 private:
  FalInput input_;
  FalForm form_;
};

}  // namespace

GenerationRequest fal_request(FalInput input, FalForm form, std::optional<uint64_t> cents) {
  // The cost must be read before the input is moved into the order.
  auto cost = GenerationCostEstimate::of_cents(cents ? *cents : input.cost_in_cents());
  return {RouterProvider::Fal, cost, std::make_shared<FalOrder>(std::move(input), form)};
}

}  // namespace zentile_router
