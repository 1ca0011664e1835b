// The splat models: the Marble worlds of World Labs, and TripoSplat at fal.
#include "api_clients/fal_client/fal_models.h"
#include "api_clients/zentile/zentile_router/input_media.h"
#include "api_clients/zentile/zentile_router/options.h"
#include "api_clients/zentile/zentile_router/orders/fal_order.h"
#include "api_clients/zentile/zentile_router/orders/world_labs_order.h"
#include "api_clients/zentile/zentile_router/orders/zentile_order.h"

using namespace zentile_router;

namespace {

using enum CommonSplatModel;
using Splat = GenerateSplatRequestBuilder;

// One row for each model that is still served; the 0.1 models have none and borrow one through
// row_of().
struct SplatModel {
  CommonSplatModel model;
  std::optional<WorldLabsModel> world_labs;  // absent if the model runs at fal
  // Our prices in cents: for a prompt or an image, for a panorama, and for several images or a video.
  uint64_t plain, panorama, several;

  // This is never Zentile, so build2() must handle in-house requests before it compares providers.
  RouterProvider provider() const { return world_labs ? RouterProvider::WorldLabs : RouterProvider::Fal; }
};

constexpr SplatModel models[] = {
    {Marble1p0Draft, WorldLabsModel::Marble1p0Draft, 24, 16, 26},
    {Marble1p0, WorldLabsModel::Marble1p0, 165, 156, 167},
    {Marble1p1, WorldLabsModel::Marble1p1, 165, 156, 167},
    {Marble1p1Plus, WorldLabsModel::Marble1p1Plus, 321, 312, 323},
    {TripoSplat, std::nullopt, 7, 7, 7},
};

// The 0.1 models are now aliases of their successors.
const SplatModel& row_of(CommonSplatModel model) {
  // The result is dereferenced without a test, so a model that isn't an alias needs a row in
  // models.
  return *find_model<SplatModel>(models, model == Marble0p1Mini   ? Marble1p0Draft
                                         : model == Marble0p1Plus ? Marble1p0
                                                                  : model);
}

// The order of the tests is the rule: a video outranks images, and the panorama flag counts only
// for a single image. Two images with is_panoramic set are MultiImage.
WorldLabsInputKind input_kind(const Splat& splat) {
  using enum WorldLabsInputKind;
  if (splat.reference_video) return Video;
  if (count_of(splat.reference_images) == 0) return Text;
  if (count_of(splat.reference_images) > 1) return MultiImage;
  return splat.is_panoramic == true ? PanoramaImage : Image;
}

// For Marble1p0, a lone prompt costs 165 cents, one panoramic image 156, and two images or a video
// 167.
uint64_t price_of(const SplatModel& model, const Splat& splat) {
  switch (input_kind(splat)) {
    case WorldLabsInputKind::PanoramaImage: return model.panorama;
    case WorldLabsInputKind::MultiImage:
    case WorldLabsInputKind::Video: return model.several;
    default: return model.plain;
  }
}

RouterResult<GenerationRequest> build_in_house(const SplatModel& model, const Splat& splat) {
  OmniGenSplatCostAndGenerateRequest record;
  record.idempotency_token = get_or_generate_idempotency_token(splat);
  // Takes the model from the row, not from the request, so an order for Marble0p1Mini is recorded
  // as Marble1p0Draft.
  record.model = model.model;
  record.prompt = splat.prompt;
  record.reference_image_media_tokens = TRY(tokens_for_zentile(splat.reference_images));
  record.reference_video_media_token = TRY(token_for_zentile(splat.reference_video));
  record.is_panoramic = splat.is_panoramic;
  record.disable_recaption = splat.disable_recaption;
  return zentile_request(CommonModelClass::Splat, json::write(record),
                         GenerationCostEstimate::of_cents(price_of(model, splat)));
}

// A reference video replaces the reference images.
RouterResult<GenerationRequest> build_worldlabs_splat(WorldLabsModel model, const Splat& splat) {
  auto media = entries_of(splat.reference_images);
  // Only a strict request is refused for this clash; otherwise the next step drops the images.
  if (splat.reference_video && !media.empty() && is_strict(splat))
    return unsupported("reference_images", "Reference images cannot be combined with a reference video");
  if (splat.reference_video) media = {*splat.reference_video};
  // Tested after the replacement, so a video alone is enough.
  if (media.empty() && !splat.prompt)
    return invalid_input("A prompt, reference image, or reference video is required for splat generation");
  // input_kind() also looks at the video first, so the kind agrees with the media chosen above.
  return world_labs_request({model, input_kind(splat), std::move(media), splat.prompt, splat.disable_recaption});
}

// Sends a single image. Surplus images are refused if the request is strict and otherwise ignored,
// but a missing image is an error under each strategy.
RouterResult<GenerationRequest> build_fal_triposplat(const Splat& splat) {
  TRY(reject_unsupported_options(splat, splat.prompt, splat.reference_video));
  // An explicit false asks for nothing that TripoSplat lacks, so it is treated like an absent
  // flag.
  if (splat.is_panoramic == true) TRY(reject_unsupported_options(splat, splat.is_panoramic));
  TRY(reject_unsupported_options(splat, splat.disable_recaption));
  auto images = TRY(urls_for_fal(splat.reference_images));
  if (images.empty()) return invalid_input("TripoSplat requires an input image");
  if (images.size() > 1 && is_strict(splat))
    return unsupported("reference_images", fmt::format("Expected at most 1 image, got {}", images.size()));
  return fal_request(
      FalInput(fal_models::triposplat_image_to_splat).set("image_url", images.front()).set("output_format", "ply"));
}

}  // namespace

// The provider is compared with that of the row, so Marble0p1Plus is accepted at WorldLabs through
// the row of Marble1p0.
RouterResult<GenerationRequest> build2(const GenerateSplatRequestBuilder& builder) {
  const SplatModel& model = row_of(builder.model);
  if (builder.provider == RouterProvider::Zentile) return build_in_house(model, builder);
  if (builder.provider != model.provider())
    return unsupported_pair("Splat", variant_name(builder.model), builder.provider);
  return model.world_labs ? build_worldlabs_splat(*model.world_labs, builder) : build_fal_triposplat(builder);
}

// Redirects a request to the provider that runs the model. The model itself stays as it was,
// because build2() resolves aliases again.
GenerateSplatRequestBuilder as_served(GenerateSplatRequestBuilder builder, const MediaUrls& urls) {
  builder.provider = row_of(builder.model).provider();
  drop_empty_lists(builder.reference_images);
  // Requests for World Labs keep their media tokens; those for fal need URLs.
  if (builder.provider == RouterProvider::Fal)
    resolve_media_tokens_to_urls(urls, builder.reference_images, builder.reference_video);
  return builder;
}
