// The Nano Banana models. Each endpoint edits the images it is given, or makes new ones from the prompt alone.
#include "api_clients/fal_client/fal_models.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"

using enum CommonGenerationMode;

// Each row ties a client's name to fal's ratio and to our own enum: "four_by_five" pairs with
// "4:5" and TallFourByFive. All three models share the table, so a row added here is offered by
// each of them. The "auto" row is useful for edits, and the text modes replace it through
// square_for_auto.
static constexpr Choice aspect_ratios[] = {
    {"auto", "auto", CommonAspectRatio::Auto},
    {"one_by_one", "1:1", CommonAspectRatio::Square},
    {"five_by_four", "5:4", CommonAspectRatio::WideFiveByFour},
    {"four_by_three", "4:3", CommonAspectRatio::WideFourByThree},
    {"three_by_two", "3:2", CommonAspectRatio::WideThreeByTwo},
    {"sixteen_by_nine", "16:9", CommonAspectRatio::WideSixteenByNine},
    {"twenty_one_by_nine", "21:9", CommonAspectRatio::WideTwentyOneByNine},
    {"four_by_five", "4:5", CommonAspectRatio::TallFourByFive},
    {"three_by_four", "3:4", CommonAspectRatio::TallThreeByFour},
    {"two_by_three", "2:3", CommonAspectRatio::TallTwoByThree},
    {"nine_by_sixteen", "9:16", CommonAspectRatio::TallNineBySixteen},
};
// The third column gives the resolution in our own terms, next to fal's spelling. nano_banana_pro
// uses this table as it is, and resolutions_of_2 copies its rows.
static constexpr Choice resolutions[] = {
    {"one_k", "1K", CommonResolution::OneK},
    {"two_k", "2K", CommonResolution::TwoK},
    {"four_k", "4K", CommonResolution::FourK},
};
// Adds half_k, which nano_banana_pro doesn't offer. That row names no CommonResolution, so a
// choice of half_k carries just fal's "0.5K". The other rows are copied by index, so a new row in
// resolutions doesn't appear here by itself.
static constexpr Choice resolutions_of_2[] = {{"half_k", "0.5K"}, resolutions[0], resolutions[1], resolutions[2]};

// Without an image, there is nothing to take an automatic aspect ratio from.
static constexpr FalMode::Substitute square_for_auto{"aspect_ratio", "auto", "one_by_one"};

// fal calls the first model Gemini 2.5 Flash.
static const GenerationModel nano_banana{
    .type = CommonModelType::NanoBanana,
    .request_name = "NanoBananaMultiFunctionImageGenRequest",
    .fields = {{"prompt"},
               {"images", "image_media_tokens"},
               num_images,
               option<aspect_ratios>("aspect_ratio", "one_by_one")},
    .first_steps = generation_steps::multi_function_image,
    .modes = {{needs::Images, "nano banana edit image", fal_models::gemini_25_flash_edit,
               "enqueue_gemini_25_flash_edit_webhook ", Edit},
              {needs::Nothing,
               "nano banana text-to-image",
               fal_models::gemini_25_flash_text_to_image,
               "enqueue_gemini_25_flash_text_to_image_webhook",
               Text,
               {square_for_auto}}},
    .credits = price_of_fal_model,
};
// With images, the edit mode applies and a choice of "auto" stays as it is. Without images, the
// text mode applies and square_for_auto turns "auto" into "one_by_one", which pairs with "1:1".
// The substitute is written with the first-column names, not with fal's values.
http::Response nano_banana_multi_function_image_gen_handler(Call& call) { return generate(call, nano_banana); }

// Unlike nano_banana, this model has a resolution. Its default, "one_k", is the second row of
// resolutions_of_2 and pairs with "1K", so half_k has to be asked for.
static const GenerationModel nano_banana_2{
    .type = CommonModelType::NanoBanana2,
    .request_name = "NanaBanana2MultiFunctionImageGenRequest",  // a typo, but clients see it in messages
    .fields = {{"prompt"},
               {"images", "image_media_tokens"},
               num_images,
               option<resolutions_of_2>("resolution", "one_k"),
               option<aspect_ratios>("aspect_ratio", "one_by_one")},
    .first_steps = generation_steps::multi_function_image,
    .modes = {{needs::Images, "nano banana 2 edit image", fal_models::nano_banana_2_edit_image,
               "enqueue_nano_banana_2_edit_image_webhook", Edit},
              {needs::Nothing,
               "nano banana 2 text-to-image",
               fal_models::nano_banana_2_text_to_image,
               "enqueue_nano_banana_2_text_to_image_webhook",
               Text,
               {square_for_auto}}},
    .credits = price_of_fal_model,
};
http::Response nano_banana_2_multi_function_image_gen_handler(Call& call) { return generate(call, nano_banana_2); }

// Takes its choices from resolutions, so "half_k" isn't among them. As in the other two models,
// the edit mode stands before the text mode, because needs::Nothing would fit a request with
// images as well. The substitute belongs to the text mode alone; on the edit mode it would take
// "auto" away from requests that do have an image to follow.
static const GenerationModel nano_banana_pro{
    .type = CommonModelType::NanoBananaPro,
    .request_name = "NanoBananaProMultiFunctionImageGenRequest",
    .fields = {{"prompt"},
               {"images", "image_media_tokens"},
               num_images,
               option<resolutions>("resolution", "one_k"),
               option<aspect_ratios>("aspect_ratio", "one_by_one")},
    .first_steps = generation_steps::multi_function_image,
    .modes = {{needs::Images, "nano banana pro edit image", fal_models::nano_banana_pro_edit_image,
               "enqueue_nano_banana_pro_image_edit_webhook", Edit},
              {needs::Nothing,
               "nano banana pro text-to-image",
               fal_models::nano_banana_pro_text_to_image,
               "enqueue_nano_banana_pro_text_to_image_webhook",
               Text,
               {square_for_auto}}},
    .credits = price_of_fal_model,
};
http::Response nano_banana_pro_multi_function_image_gen_handler(Call& call) { return generate(call, nano_banana_pro); }
