/*
 * Checks a request for a world and prices it in two steps. build() refuses a wrong provider, then
 * a wrong model, then images given as URLs, and puts the rest in a plan. estimate_costs() reads
 * nothing but that plan, so its price depends on the model and on whether an image token was kept.
 */
#include "api_clients/zentile/zentile_router/splat_plan.h"

#include "api_clients/worldlabs_api_client/worldlabs_api_client.h"
#include "api_clients/zentile/zentile_router/orders/zentile_order.h"
#include "api_clients/zentile/zentile_router/refusals.h"

using namespace zentile_router;

static Refusal unsupported_model(CommonSplatModel model, std::string_view where) {
  auto message = fmt::format("Splat generation for model `{}` is not supported {}", variant_name(model), where);
  return fail(ZentileRouterError{ZentileRouterError::Kind::UnsupportedModel, std::move(message)});
}

RouterResult<SplatGenerationPlan> GenerateSplatRequest::build() const {
  if (provider != RouterProvider::Zentile) return unsupported_model(model, fmt::format("for provider {}", provider));
  if (model != CommonSplatModel::Marble0p1Mini && model != CommonSplatModel::Marble0p1Plus)
    return unsupported_model(model, "by the legacy plan API; use GenerateSplatRequestBuilder::build2()");
  if (reference_images && reference_images->urls()) return zentile_only_supports_media_tokens();
  SplatGenerationPlan plan{model, get_or_generate_idempotency_token(*this), prompt};
  // URLs were refused above, so the list holds tokens here. Without an image the token stays
  // absent, and the text price applies.
  if (count_of(reference_images) > 0) plan.image_media_token = reference_images->tokens()->front();
  return plan;
}

GenerationCostEstimate SplatGenerationPlan::estimate_costs() const {
  // build() lets two models through, so whatever isn't Mini is priced as Plus.
  bool is_mini = model == CommonSplatModel::Marble0p1Mini;
  auto cost = calculate_cost(is_mini ? WorldLabsModel::Marble0p1Mini : WorldLabsModel::Marble0p1Plus,
                             image_media_token ? WorldLabsInputKind::Image : WorldLabsInputKind::Text);
  return GenerationCostEstimate::of_cents(cost.usd_cents);
}
