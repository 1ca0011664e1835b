/*
 * Turns an image request into a generation order, either for Zentile itself or for the outside
 * provider that serves the model. build2 finds the provider and model, then wraps the model and
 * the request in an ImagePlan. That plan is the shared state: later steps read the request from it
 * and write their settled values back, and the first failing step ends the build with its error.
 */
#include "api_clients/zentile/zentile_router/image/image_model.h"
#include "api_clients/zentile/zentile_router/orders/zentile_order.h"

using namespace zentile_router;

RouterResult<void> zentile_router::pick_image_options(ImagePlan& plan) {
  const auto& [model, wanted] = std::tie(plan.model, plan.wanted);
  auto strategy = wanted.request_mismatch_mitigation_strategy;
  // The chosen ratio table is dereferenced unchecked, so a model needs ratios_of_edits when the
  // plan has inputs and ratios when it has none. Resolutions and qualities may be null, which
  // leaves those plan fields untouched.
  const auto* ratios = plan.inputs() ? model.ratios_of_edits : model.ratios;
  plan.aspect_ratio = TRY(ratios->pick(wanted.aspect_ratio, strategy, "aspect_ratio"));
  if (model.resolutions) plan.resolution = TRY(model.resolutions->pick(wanted.resolution, strategy, "resolution"));
  if (model.qualities) plan.quality = TRY(model.qualities->pick(wanted.quality, strategy, "quality"));
  return {};
}

RouterResult<void> zentile_router::pick_image_count(ImagePlan& plan) {
  plan.images = TRY(pick_count(plan.wanted.image_batch_count, plan.model.most_images,
                               plan.wanted.request_mismatch_mitigation_strategy, "image_batch_count"));
  return {};
}

static const ImageProvider& provider_of(CommonImageModel model) {
  // Any model absent from the vezero table falls through to fal, even one fal does not list, so
  // build2 must still look it up and handle null.
  return find_model(vezero_images.models, model) ? vezero_images : fal_images;
}

static RouterResult<void> require_at_least_one_image_input(const std::optional<MediaListRef>& inputs) {
  if (!inputs) return unsupported("image_inputs", "Angle models require exactly one input image");
  if (inputs->urls()) return zentile_only_supports_media_tokens();
  if (inputs->size() == 0) return unsupported("image_inputs", "Angle models require exactly one input image, got 0");
  return {};
}

static RouterResult<GenerationRequest> build_in_house(ImagePlan& plan) {
  auto& wanted = plan.wanted;
  // Must precede the reset below: once URL inputs are dropped, this check would report them as
  // missing instead of as an unsupported kind.
  if (plan.model.turns_an_image) TRY(require_at_least_one_image_input(wanted.image_inputs));
  TRY(pick_image_count(plan));
  if (wanted.image_inputs && wanted.image_inputs->urls()) wanted.image_inputs.reset();

  OmniGenImageCostAndGenerateRequest record;
  record.idempotency_token = get_or_generate_idempotency_token(wanted);
  record.model = wanted.model;
  record.prompt = wanted.prompt;
  record.image_media_tokens = TRY(tokens_for_zentile(wanted.image_inputs));
  record.resolution = wanted.resolution;
  record.aspect_ratio = wanted.aspect_ratio;
  record.quality = wanted.quality;
  record.image_batch_count = plan.images;
  record.adjust_horizontal_angle = wanted.horizontal_angle;
  record.adjust_vertical_angle = wanted.vertical_angle;
  record.adjust_zoom = wanted.zoom;
  // The price function reads the whole plan, so the image count has to be settled first. A model
  // without one is recorded as free and unlimited.
  auto cost = plan.model.price ? GenerationCostEstimate::of_cents(plan.model.price(plan))
                               : GenerationCostEstimate{.is_free = true, .is_unlimited = true};
  return zentile_request(CommonModelClass::Image, json::write(record), cost);
}

RouterResult<GenerationRequest> build2(const GenerateImageRequestBuilder& builder) {
  const ImageProvider& serving = provider_of(builder.model);
  const ImageModel* model = find_model(serving.models, builder.model);
  if (!model || (builder.provider != serving.provider && builder.provider != RouterProvider::Zentile))
    return unsupported_pair("Image", variant_name(builder.model), builder.provider);

  ImagePlan plan{*model, builder};
  // In-house orders return here, so the model's checks run only for the outside provider.
  if (builder.provider == RouterProvider::Zentile) return build_in_house(plan);
  for (ImageCheck check : model->checks) TRY(check(plan));
  return serving.order(plan);
}

GenerateImageRequestBuilder as_served(GenerateImageRequestBuilder builder, const MediaUrls& urls) {
  builder.provider = provider_of(builder.model).provider;
  drop_empty_lists(builder.image_inputs);
  resolve_media_tokens_to_urls(urls, builder.image_inputs);
  return builder;
}
