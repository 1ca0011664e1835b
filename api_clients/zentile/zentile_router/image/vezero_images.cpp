// The image models that run at the partner site Vezero.
#include "api_clients/vezero_web_client/image_tasks.h"
#include "api_clients/zentile/zentile_router/image/image_model.h"
#include "api_clients/zentile/zentile_router/orders/vezero_order.h"

namespace zentile_router {
namespace {

using enum CommonAspectRatio;
using enum CommonImageModel;
using enum CommonResolution;

// ---- Midjourney ----

uint64_t midjourney_price(const ImagePlan& plan) {
  static constexpr uint64_t cents[] = {6, 12, 19, 25};
  return cents[plan.images - 1];
}

constexpr auto midjourney_ratios =
    ten_ratios.offer("9:21", {TallNineByTwentyOne}).offer("1:1", any_auto).if_absent("1:1");
constexpr auto midjourney_qualities = Qualities()
                                          .offer(left_out, {CommonQuality::Auto})
                                          .offer("1", {CommonQuality::Max, CommonQuality::XHigh, CommonQuality::High})
                                          .offer("0.5", {CommonQuality::Medium})
                                          .offer("0.25", {CommonQuality::Low});
constexpr ImageChecks midjourney_checks = {pick_image_options, pick_image_count};

VezeroTaskResult submit_midjourney(VezeroGenerateImageRequest task, const VezeroWebClient& client,
                                   const VezeroMedia& media) {
  task.reference_image_urls = media.images;
  return generate_image(client, task);
}

template <VezeroMidjourneyModel Model>
GenerationRequest midjourney_order(const ImagePlan& plan) {
  VezeroGenerateImageRequest task{.model = Model,
                                  .prompt = plan.wanted.prompt.value_or(""),
                                  .aspect_ratio = *find_str<VezeroAspectRatio>(*plan.aspect_ratio),
                                  .quality = find_str<VezeroMidjourneyQuality>(plan.quality.value_or("")),
                                  .batch_count = static_cast<uint8_t>(plan.images)};
  return vezero_task(task, calculate_costs(task), {.images = plan.wanted.image_inputs}, submit_midjourney);
}

// ---- Seedream 5.0 Pro ----

RouterResult<void> few_enough_inputs(ImagePlan& plan) {
  constexpr size_t most = 14;
  if (plan.inputs() <= most) return {};
  return unsupported("image_inputs", fmt::format("{} reference images (max {})", plan.inputs(), most));
}

constexpr auto seedream_ratios =
    seven_ratios.offer("21:9", {WideTwentyOneByNine}).offer("auto", any_auto).otherwise("auto").if_absent("auto");
constexpr auto seedream_resolutions = Resolutions()
                                          .offer("1k", {OneK})
                                          .offer("2k", {TwoK})
                                          .replace_by("2k", {ThreeK, FourK})
                                          .otherwise("1k")
                                          .if_absent("1k");
constexpr ImageChecks seedream_checks = {pick_image_options, pick_image_count, few_enough_inputs};

VezeroTaskResult submit_seedream(GenerateSeedream5p0ProRequest task, const VezeroWebClient& client,
                                 const VezeroMedia& media) {
  task.reference_image_urls = media.images;
  return generate_seedream_5p0_pro(client, task);
}

GenerationRequest seedream_order(const ImagePlan& plan) {
  GenerateSeedream5p0ProRequest task{.prompt = plan.wanted.prompt.value_or(""),
                                     .aspect_ratio = *find_str<VezeroAspectRatio>(*plan.aspect_ratio),
                                     .resolution = *find_str<VezeroSeedream5p0ProResolution>(*plan.resolution),
                                     .batch_count = static_cast<uint8_t>(plan.images)};
  auto cost = VezeroCostAmount::of_whole_credits(by_resolution<14, 14, 24, 24>(plan));
  return vezero_task(task, cost, {.images = plan.wanted.image_inputs}, submit_seedream);
}

// ---- the models ----

// clang-format off
constexpr ImageModel models[] = {
    {.model = Midjourney7, .ratios = &midjourney_ratios, .qualities = &midjourney_qualities,
     .checks = midjourney_checks, .vezero = midjourney_order<VezeroMidjourneyModel::V7>, .price = midjourney_price},
    {.model = Midjourney7Niji, .ratios = &midjourney_ratios, .qualities = &midjourney_qualities,
     .checks = midjourney_checks, .vezero = midjourney_order<VezeroMidjourneyModel::V7Niji>, .price = midjourney_price},
    {.model = Midjourney8, .ratios = &midjourney_ratios, .qualities = &midjourney_qualities,
     .checks = midjourney_checks, .vezero = midjourney_order<VezeroMidjourneyModel::V8>, .price = midjourney_price},
    {.model = Seedream5p0Pro, .ratios = &seedream_ratios, .resolutions = &seedream_resolutions, .most_images = 8,
     .checks = seedream_checks, .vezero = seedream_order, .price = by_resolution<7, 7, 12, 12>},
    {.model = Seedream5p0ProUltra, .ratios = &seedream_ratios, .resolutions = &seedream_resolutions, .most_images = 8,
     .checks = seedream_checks, .vezero = seedream_order, .price = by_resolution<18, 18, 30, 30>},
};
// clang-format on

GenerationRequest order(const ImagePlan& plan) { return plan.model.vezero(plan); }

}  // namespace

const ImageProvider vezero_images{RouterProvider::VezeroWeb, models, order};

}  // namespace zentile_router
