// The Flux models.
#include "api_clients/fal_client/fal_models.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"

using namespace fal_models;
using namespace generation_steps;
using enum CommonGenerationMode;

// The first column is the name that option defaults use, and the second is the value in fal's
// spelling. For portraits the digits keep the landscape order, so "portrait_three_by_four" pairs
// with "portrait_4_3". Row order matters, because pro_sizes copies rows 0, 2, 3, 4 and 5 by index
// to leave out square_hd. A row inserted before the last one would silently change what the Pro
// model offers.
static constexpr Choice sizes[] = {
    {"square", "square", CommonAspectRatio::Square},
    {"square_hd", "square_hd", CommonAspectRatio::SquareHd},
    {"landscape_four_by_three", "landscape_4_3", CommonAspectRatio::WideFourByThree},
    {"landscape_sixteen_by_nine", "landscape_16_9", CommonAspectRatio::WideSixteenByNine},
    {"portrait_three_by_four", "portrait_4_3", CommonAspectRatio::TallThreeByFour},
    {"portrait_nine_by_sixteen", "portrait_16_9", CommonAspectRatio::TallNineBySixteen},
};

// ---- Flux 1: free ----

static const std::initializer_list<RequestField> flux_1_fields = {
    {"prompt"}, option<sizes>("image_size", "square", "aspect_ratio"), num_images};
// Both Flux 1 models share these steps. They differ from pro_steps in the last one, which decides
// how a token that can't be used is reported.
static constexpr GenerationStep flux_1_steps[] = {test_payment_failure, find_caller, require_login, check_token_format,
                                                  use_token_else_repeated};

// With no .credits, nothing here sets a price. The default in flux_1_fields is square while the
// ratio for an absent choice is Auto. The two are set separately, so changing one leaves the other
// as it is.
static const GenerationModel flux_1_dev{
    .type = CommonModelType::Flux1Dev,
    .request_name = "GenerateFlux1DevTextToImageRequest",
    .fields = flux_1_fields,
    .first_steps = flux_1_steps,
    .modes = {{needs::Nothing, "", flux_1_dev_text_to_image, "enqueue_flux_1_dev_text_to_image_webhook", Text}},
    .aspect_ratio_when_absent = CommonAspectRatio::Auto,
    .simulates_failures = true,
};
// The model is a constant shared by all requests to this endpoint. What belongs to one request
// lives in the Call and in the Generation that the steps fill.
http::Response generate_flux_1_dev_text_to_image_handler(Call& call) { return generate(call, flux_1_dev); }

// Shares its fields and steps with flux_1_dev, so an edit to either list changes both endpoints.
// Unlike that model, it doesn't set simulates_failures.
static const GenerationModel flux_1_schnell{
    .type = CommonModelType::Flux1Schnell,
    .request_name = "GenerateFlux1SchnellTextToImageRequest",
    .fields = flux_1_fields,
    .first_steps = flux_1_steps,
    .modes = {{needs::Nothing, "", flux_1_schnell_text_to_image, "enqueue_flux_1_schnell_text_to_image_webhook", Text}},
    .aspect_ratio_when_absent = CommonAspectRatio::Auto,
};
http::Response generate_flux_1_schnell_text_to_image_handler(Call& call) { return generate(call, flux_1_schnell); }

// ---- Flux Pro 1.1 ----

static constexpr Choice pro_sizes[] = {sizes[0], sizes[2], sizes[3], sizes[4], sizes[5]};
// The names match those in sizes where the shapes agree, but the values are plain ratios.
// "portrait_three_by_four" pairs with "3:4" here and with "portrait_4_3" there, so the two tables
// can't be swapped.
static constexpr Choice ultra_ratios[] = {
    {"square", "1:1", CommonAspectRatio::Square},
    {"landscape_three_by_two", "3:2", CommonAspectRatio::WideThreeByTwo},
    {"landscape_four_by_three", "4:3", CommonAspectRatio::WideFourByThree},
    {"landscape_sixteen_by_nine", "16:9", CommonAspectRatio::WideSixteenByNine},
    {"landscape_twenty_one_by_nine", "21:9", CommonAspectRatio::WideTwentyOneByNine},
    {"portrait_two_by_three", "2:3", CommonAspectRatio::TallTwoByThree},
    {"portrait_three_by_four", "3:4", CommonAspectRatio::TallThreeByFour},
    {"portrait_nine_by_sixteen", "9:16", CommonAspectRatio::TallNineBySixteen},
    {"portrait_nine_by_twenty_one", "9:21", CommonAspectRatio::TallNineByTwentyOne},
};
// The caller is found before require_login, which needs to know who is calling.
static constexpr GenerationStep pro_steps[] = {test_payment_failure, find_caller, require_login, check_token_format,
                                               use_token_else_invalid};

// The default is a name from the first column of pro_sizes, so it leads to "landscape_16_9". The
// price comes from price_of_fal_model, which the free Flux 1 models leave out.
static const GenerationModel flux_pro_11{
    .type = CommonModelType::FluxPro11,
    .request_name = "GenerateFluxPro11TextToImageRequest",
    .fields = {{"prompt"}, option<pro_sizes>("image_size", "landscape_sixteen_by_nine", "aspect_ratio"), num_images},
    .first_steps = pro_steps,
    .modes = {{needs::Nothing, "", flux_pro_11_text_to_image, "enqueue_flux_pro_text_to_image_webhook", Text}},
    .credits = price_of_fal_model,
};
http::Response generate_flux_pro_11_text_to_image_handler(Call& call) { return generate(call, flux_pro_11); }

// This option is named aspect_ratio alone, where flux_pro_11 pairs image_size with that name,
// because its values are ratios such as "16:9" and not named sizes.
static const GenerationModel flux_pro_11_ultra{
    .type = CommonModelType::FluxPro11Ultra,
    .request_name = "GenerateFluxPro11UltraTextToImageRequest",
    .fields = {{"prompt"}, option<ultra_ratios>("aspect_ratio", "landscape_sixteen_by_nine"), num_images},
    .first_steps = pro_steps,
    .modes = {{needs::Nothing, "", flux_pro_11_ultra_text_to_image, "enqueue_flux_pro_ultra_text_to_image_webhook",
               Text}},
    .credits = price_of_fal_model,
};
http::Response generate_flux_pro_11_ultra_text_to_image_handler(Call& call) {
  return generate(call, flux_pro_11_ultra);
}

// ---- Inpainting: free, and without a login ----

static Result<void, CommonWebError> look_up_image_and_mask(Generation& generation) {
  // Both optionals are dereferenced without a check. That relies on inpaint_fields declaring them
  // with required_media, so a model with optional media can't use this step. The names refer to
  // the request's own tokens, not to copies.
  const auto& [image, mask] = std::tie(*generation.request.image, *generation.request.mask);
  // The roles tell the picture to change from the mask that marks where, so the two must not be
  // swapped.
  generation.context_items = {{image, PromptContextSemanticType::ImageSource},
                              {mask, PromptContextSemanticType::ImageMask}};
  return fetch_media(generation, {image, mask});
}
// The caller is still looked up, but there is no require_login, so anonymous requests pass. The
// media come before use_token_else_repeated, so a bad media token is reported while the request's
// token is still unused.
static constexpr GenerationStep inpaint_steps[] = {test_payment_failure, find_caller, check_token_format,
                                                   look_up_image_and_mask, use_token_else_repeated};
// Static storage keeps the list's backing array alive for the whole run. The list must stay above
// both models, since objects in one file are initialized in order of definition.
static const std::initializer_list<RequestField> inpaint_fields = {
    {"prompt"}, required_media("image", "image_media_token"), required_media("mask", "mask_media_token"), num_images};

// needs::Nothing is enough for the single mode, because the required fields already guarantee an
// image and a mask.
static const GenerationModel flux_pro_1_inpaint{
    .type = CommonModelType::FluxPro1,
    .request_name = "FluxPro1InpaintImageRequest",
    .fields = inpaint_fields,
    .first_steps = inpaint_steps,
    .modes = {{needs::Nothing, "", flux_pro_1_infill, "enqueue_flux_pro_1_infill_webhook", Inpaint}},
};
http::Response flux_pro_1_inpaint_image_handler(Call& call) { return generate(call, flux_pro_1_inpaint); }

// Differs from flux_pro_1_inpaint in its type, names and fal endpoint; the fields and steps are
// the same objects.
static const GenerationModel flux_dev_juggernaut_inpaint{
    .type = CommonModelType::FluxDevJuggernaut,
    .request_name = "FluxDevJuggernautInpaintImageRequest",
    .fields = inpaint_fields,
    .first_steps = inpaint_steps,
    .modes = {{needs::Nothing, "", flux_dev_juggernaut_infill, "enqueue_flux_dev_juggernaut_infill_webhook", Inpaint}},
};
http::Response flux_dev_juggernaut_inpaint_image_handler(Call& call) {
  return generate(call, flux_dev_juggernaut_inpaint);
}
