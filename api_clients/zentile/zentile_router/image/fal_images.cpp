// The image models that run at fal.
#include "api_clients/fal_client/fal_models.h"
#include "api_clients/zentile/zentile_router/image/gpt_image_prices.h"
#include "api_clients/zentile/zentile_router/orders/fal_order.h"

namespace zentile_router {
namespace {

using enum CommonAspectRatio;
using enum CommonImageModel;
using enum CommonResolution;
using namespace fal_models;

RouterResult<void> inputs_are_urls(ImagePlan& plan) { return require_list_of_urls(plan.wanted.image_inputs); }

constexpr ImageChecks inputs_first = {inputs_are_urls, pick_image_count, pick_image_options};

// Many models expect the name of a size instead of an aspect ratio.
constexpr auto named_sizes = Ratios()
                                 .offer("square", {Square})
                                 .offer("square_hd", {SquareHd})
                                 .offer("landscape_4_3", {WideFourByThree})
                                 .offer("landscape_16_9", {WideSixteenByNine, Wide})
                                 .offer("portrait_4_3", {TallThreeByFour})
                                 .offer("portrait_16_9", {TallNineBySixteen, Tall});
constexpr auto nearest_named_size = named_sizes.offer("landscape_4_3", {WideThreeByTwo, WideFiveByFour})
                                        .offer("landscape_16_9", {WideTwentyOneByNine})
                                        .offer("portrait_4_3", {TallTwoByThree, TallFourByFive})
                                        .offer("portrait_16_9", {TallNineByTwentyOne});

// ---- Flux ----

RouterResult<void> one_input_at_most(ImagePlan& plan) {
  if (plan.inputs() <= 1) return {};
  return unsupported("image_inputs",
                     fmt::format("{} supports exactly 1 image, got {}", plan.model.name, plan.inputs()));
}

RouterResult<void> no_inputs(ImagePlan& plan) {
  if (plan.wanted.image_inputs)
    return unsupported("image_inputs", fmt::format("{} is text-to-image only", plan.model.name));
  return {};
}

constexpr auto flux_1_edit_sizes =
    nearest_named_size.offer("landscape_4_3", {Wide}).offer("portrait_4_3", {Tall}).offer(left_out, any_auto);
constexpr auto flux_1_sizes = flux_1_edit_sizes.offer("square_hd", any_auto).if_absent("square_hd");
constexpr auto flux_pro_sizes = nearest_named_size.offer("square", auto_but_3k).otherwise("square").if_absent("square");
constexpr auto flux_ultra_ratios = seven_ratios.offer("4:3", {WideFiveByFour})
                                       .offer("3:4", {TallFourByFive})
                                       .offer("21:9", {WideTwentyOneByNine})
                                       .offer("9:21", {TallNineByTwentyOne})
                                       .offer("1:1", auto_but_3k)
                                       .otherwise("1:1")
                                       .if_absent("1:1");
constexpr ImageChecks flux_1_checks = {pick_image_count, inputs_are_urls, one_input_at_most, pick_image_options},
                      flux_pro_checks = {no_inputs, pick_image_options, pick_image_count};

// ---- camera angles ----

RouterResult<void> has_input(ImagePlan& plan) {
  if (plan.inputs() == 0) return unsupported("image_inputs", "Angle models require at least one input image URL");
  return {};
}

RouterResult<void> not_from_below_or_above(ImagePlan& plan) {
  if (auto& angle = plan.wanted.vertical_angle) angle = std::clamp(*angle, 0.0, 60.0);
  return {};
}

uint64_t qwen_angles_price(const ImagePlan& plan) { return (460 * plan.images + 99) / 100; }

constexpr auto angle_sizes = named_sizes.offer("square_hd", any_auto).otherwise("square_hd");
constexpr ImageChecks qwen_angles_checks = {inputs_are_urls, has_input, pick_image_count, pick_image_options},
                      flux_angles_checks = {inputs_are_urls, has_input, pick_image_count, pick_image_options,
                                            not_from_below_or_above};

// ---- GPT Image ----

constexpr auto gpt_1_sizes =
    Ratios()
        .offer(left_out, any_auto)
        .offer("1024x1024", {Square, SquareHd})
        .offer("1536x1024",
               {Wide, WideThreeByTwo, WideFourByThree, WideFiveByFour, WideSixteenByNine, WideTwentyOneByNine})
        .offer("1024x1536",
               {Tall, TallTwoByThree, TallThreeByFour, TallFourByFive, TallNineBySixteen, TallNineByTwentyOne});
constexpr auto gpt_2_sizes = nearest_named_size.offer("landscape_16_9", {WideThreeByTwo})
                                 .offer("portrait_16_9", {TallTwoByThree})
                                 .offer("auto", any_auto);
constexpr auto gpt_2_text_sizes = gpt_2_sizes.offer(left_out, any_auto);
constexpr auto gpt_2_resolutions = Resolutions()
                                       .offer("1K", {OneK, HalfK, FourEightyP, SevenTwentyP})
                                       .offer("2K", {TwoK, TenEightyP})
                                       .offer("3K", {ThreeK})
                                       .offer("4K", {FourK});
constexpr auto gpt_qualities =
    Qualities()
        .offer("high", {CommonQuality::Auto, CommonQuality::Max, CommonQuality::XHigh, CommonQuality::High})
        .offer("medium", {CommonQuality::Medium})
        .offer("low", {CommonQuality::Low})
        .if_absent("high");
constexpr auto gpt_2p5_qualities = gpt_qualities.offer("auto", {CommonQuality::Auto})
                                       .offer("max", {CommonQuality::Max})
                                       .offer("xhigh", {CommonQuality::XHigh});

// ---- Nano Banana ----

uint64_t nano_banana_2_price_at_fal(const ImagePlan& plan) {
  return plan.resolution == "0.5K" ? each<6>(plan) : by_resolution<8, 6, 12, 16>(plan);
}

constexpr auto banana_ratios = ten_ratios.offer("1:1", auto_but_3k).otherwise("9:16");
constexpr auto banana_edit_ratios = banana_ratios.offer("auto", auto_but_3k);
constexpr auto banana_2_ratios =
    ten_ratios.offer("3:2", {Wide}).offer("2:3", {Tall}).offer("9:16", {TallNineByTwentyOne}).offer("auto", any_auto);
constexpr auto banana_pro_text_ratios = banana_2_ratios.offer(left_out, any_auto);
constexpr auto banana_pro_resolutions = Resolutions()
                                            .offer("1K", {OneK, HalfK, FourEightyP, SevenTwentyP, TenEightyP})
                                            .offer("2K", {TwoK, ThreeK})
                                            .offer("4K", {FourK});
constexpr auto banana_2_resolutions = banana_pro_resolutions.offer("0.5K", {HalfK, FourEightyP});
constexpr ImageChecks banana_2_checks = {pick_image_count, inputs_are_urls, pick_image_options};

// ---- Seedream ----

RouterResult<void> size_by_resolution(ImagePlan& plan) {
  static constexpr auto sizes = Resolutions().offer("auto_2K", {TwoK}).offer("auto_3K", {ThreeK, FourK});
  if (!plan.wanted.aspect_ratio) plan.aspect_ratio = sizes.word_for(plan.wanted.resolution, {});
  return {};
}

constexpr auto seedream_4p5_sizes =
    named_sizes.replace_by("landscape_16_9", {WideThreeByTwo, WideFiveByFour, WideTwentyOneByNine})
        .replace_by("portrait_16_9", {TallTwoByThree, TallFourByFive, TallNineByTwentyOne})
        .offer("auto_2K", {Auto, Auto2k, Auto3k})
        .offer("auto_4K", {Auto4k});
constexpr auto seedream_4_sizes = seedream_4p5_sizes.offer("square", {Auto}),
               seedream_4_edit_sizes = seedream_4p5_sizes.offer("auto", {Auto}),
               seedream_5_sizes = seedream_4p5_sizes.offer("auto_3K", {Auto3k, Auto4k});
constexpr ImageChecks seedream_4_checks = {inputs_are_urls, pick_image_options, pick_image_count},
                      seedream_5_checks = {inputs_are_urls, pick_image_options, size_by_resolution, pick_image_count};

// ---- the models ----

// clang-format off
constexpr ImageModel models[] = {
    {.model = Flux1Dev, .name = "Flux 1 Dev image-to-image", .ratios = &flux_1_sizes, .checks = flux_1_checks,
     .fal = {.text = &flux_1_dev_text_to_image, .edit = &flux_1_dev_edit_image, .price = each<3>},
     .price = each<2>},
    {.model = Flux1Schnell, .name = "Flux 1 Schnell redux", .ratios = &flux_1_sizes,
     .ratios_of_edits = &flux_1_edit_sizes, .checks = flux_1_checks,
     .fal = {.text = &flux_1_schnell_text_to_image, .edit = &flux_1_schnell_edit_image, .price = each<1>},
     .price = nullptr},
    {.model = FluxPro11, .name = "Flux Pro 1.1", .ratios = &flux_pro_sizes, .checks = flux_pro_checks,
     .fal = {.text = &flux_pro_11_text_to_image, .is_older = true},
     .price = each<4>},
    {.model = FluxPro11Ultra, .name = "Flux Pro 1.1 Ultra", .ratios = &flux_ultra_ratios, .checks = flux_pro_checks,
     .fal = {.text = &flux_pro_11_ultra_text_to_image, .is_older = true},
     .price = each<6>},

    {.model = Flux2LoraAngles, .ratios = &angle_sizes, .checks = flux_angles_checks,
     .fal = {.edit = &flux_2_lora_edit_image_angle},
     .turns_an_image = true, .price = each<4>},
    {.model = QwenEdit2511Angles, .ratios = &angle_sizes, .checks = qwen_angles_checks,
     .fal = {.edit = &qwen_edit_2511_edit_image_angle},
     .turns_an_image = true, .price = qwen_angles_price},

    {.model = GptImage1, .ratios = &gpt_1_sizes, .qualities = &gpt_qualities, .checks = inputs_first,
     .fal = {.text = &gpt_image_1_text_to_image, .edit = &gpt_image_1_edit_image, .price = gpt_image_1_price},
     .price = gpt_image_1_price},
    {.model = GptImage1p5, .ratios = &gpt_1_sizes, .qualities = &gpt_qualities, .checks = inputs_first,
     .fal = {.text = &gpt_image_1p5_text_to_image, .edit = &gpt_image_1p5_edit_image, .price = gpt_image_1p5_price},
     .price = gpt_image_1p5_price},
    {.model = GptImage2, .ratios = &gpt_2_text_sizes, .ratios_of_edits = &gpt_2_sizes,
     .resolutions = &gpt_2_resolutions, .qualities = &gpt_qualities, .checks = inputs_first,
     .fal = {.text = &gpt_image_2_text_to_image, .edit = &gpt_image_2_edit_image, .price = gpt_image_2_price},
     .price = gpt_image_2_price},
    {.model = GptImage2p5Flare, .ratios = &gpt_2_sizes, .resolutions = &gpt_2_resolutions,
     .qualities = &gpt_2p5_qualities, .checks = inputs_first,
     .fal = {&gpt_image_2p5_flare_text_to_image, &gpt_image_2p5_flare_edit_image},
     .price = gpt_image_2p5_price},
    {.model = GptImage2p5Sunburst, .ratios = &gpt_2_sizes, .resolutions = &gpt_2_resolutions,
     .qualities = &gpt_2p5_qualities, .checks = inputs_first,
     .fal = {&gpt_image_2p5_sunburst_text_to_image, &gpt_image_2p5_sunburst_edit_image},
     .price = gpt_image_2p5_price},

    {.model = NanoBanana, .ratios = &banana_ratios, .ratios_of_edits = &banana_edit_ratios, .checks = inputs_first,
     .fal = {.text = &gemini_25_flash_text_to_image, .edit = &gemini_25_flash_edit, .is_older = true},
     .price = each<4>},
    {.model = NanoBanana2, .ratios = &banana_2_ratios, .resolutions = &banana_2_resolutions, .checks = banana_2_checks,
     .fal = {.text = &nano_banana_2_text_to_image, .edit = &nano_banana_2_edit_image,
             .price = nano_banana_2_price_at_fal},
     .price = by_resolution<8, 6, 12, 16>},
    {.model = NanoBananaPro, .ratios = &banana_pro_text_ratios, .ratios_of_edits = &banana_2_ratios,
     .resolutions = &banana_pro_resolutions, .checks = banana_2_checks,
     .fal = {&nano_banana_pro_text_to_image, &nano_banana_pro_edit_image},
     .price = by_resolution<15, 15, 15, 30>},

    {.model = Seedream4, .ratios = &seedream_4_sizes, .ratios_of_edits = &seedream_4_edit_sizes,
     .checks = seedream_4_checks,
     .fal = {.text = &seedream_4_text_to_image, .edit = &seedream_4_edit_image, .is_older = true},
     .price = each<3>},
    {.model = Seedream4p5, .ratios = &seedream_4p5_sizes, .checks = seedream_4_checks,
     .fal = {.text = &seedream_4p5_text_to_image, .edit = &seedream_4p5_edit_image, .is_older = true},
     .price = each<4>},
    {.model = Seedream5Lite, .ratios = &seedream_5_sizes, .checks = seedream_5_checks,
     .fal = {.text = &seedream_5_lite_text_to_image, .edit = &seedream_5_lite_edit_image, .is_older = true},
     .price = each<4>},
};
// clang-format on

// Sets all values. Those for which the chosen row in fal_models has no key are ignored.
GenerationRequest order(const ImagePlan& plan) {
  const auto& [wanted, modes] = std::tie(plan.wanted, plan.model.fal);
  FalInput input(plan.inputs() ? *modes.edit : *modes.text);
  input.set("prompt", wanted.prompt)
      .set("additional_prompt", wanted.prompt)
      .set("num_images", plan.images)
      .set("aspect_ratio", plan.aspect_ratio)
      .set("image_size", plan.aspect_ratio)
      .set("resolution", plan.resolution)
      .set("quality", plan.quality)
      .set("horizontal_angle", wanted.horizontal_angle)
      .set("vertical_angle", wanted.vertical_angle)
      .set("zoom", wanted.zoom);
  if (plan.inputs())
    input.set("image_urls", *wanted.image_inputs->urls()).set("image_url", wanted.image_inputs->urls()->front());
  return fal_request(std::move(input), modes.is_older ? FalForm::OlderImage : FalForm::Typed,
                     modes.price ? std::optional(modes.price(plan)) : std::nullopt);
}

}  // namespace

const ImageProvider fal_images{RouterProvider::Fal, models, order};

}  // namespace zentile_router
