// The Seedream models. Each endpoint edits the images it is given, or makes new ones from the prompt alone.
#include "api_clients/fal_client/fal_models.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"

using namespace fal_models;
using enum CommonGenerationMode;

// These rows are named because more than one table uses them. The 2K and 4K rows express the size
// through the aspect ratio enum and carry no CommonResolution.
static constexpr Choice automatic = {"auto", "auto", CommonAspectRatio::Auto},
                        automatic_2k = {"auto2k", "auto_2K", CommonAspectRatio::Auto2k},
                        automatic_4k = {"auto4k", "auto_4K", CommonAspectRatio::Auto4k};
// The first six rows come from the shared image_sizes, picked by index, so reordering that table
// changes what is offered here. Seedream 4 is the only one of the three models that also offers
// plain "auto".
static constexpr Choice sizes_of_4[] = {image_sizes[0], image_sizes[1], image_sizes[2], image_sizes[3], image_sizes[4],
                                        image_sizes[5], automatic,      automatic_2k,   automatic_4k};
// The same as sizes_of_4 without plain "auto", so a client must name 2K or 4K to get an automatic
// size.
static constexpr Choice sizes_of_4p5[] = {image_sizes[0], image_sizes[1], image_sizes[2], image_sizes[3],
                                          image_sizes[4], image_sizes[5], automatic_2k,   automatic_4k};
// The auto2k row can't reuse automatic_2k, because here it also carries CommonResolution::TwoK.
// For auto3k, the ratio is plain Auto and the resolution alone tells that it is 3K. There is no 4K
// row.
static constexpr Choice sizes_of_5_lite[] = {
    image_sizes[0],
    image_sizes[1],
    image_sizes[2],
    image_sizes[3],
    image_sizes[4],
    image_sizes[5],
    {"auto2k", "auto_2K", CommonAspectRatio::Auto2k, CommonResolution::TwoK},
    {"auto3k", "auto_3K", CommonAspectRatio::Auto, CommonResolution::ThreeK},
};
// Lets the three models take max_images from a client while keeping it apart from num_images: the
// choice goes to unused_choice and has no default. It is constexpr, so it is ready before the
// models below are initialized.
static constexpr RequestField unused_max_images = option<image_counts>("unused_choice", {}, "max_images");

// The edit mode comes first, since the text mode needs nothing and would fit a request with images
// too. The default, "square_hd", must stay a name in the size table.
static const GenerationModel seedream_4{
    .type = CommonModelType::Seedream4,
    .request_name = "BytedanceSeedreamV4MultiFunctionImageGenRequest",
    .fields = {{"prompt"},
               {"images", "image_media_tokens"},
               num_images,
               unused_max_images,
               option<sizes_of_4>("image_size", "square_hd")},
    .first_steps = generation_steps::multi_function_image,
    .modes = {{needs::Images, "edit image case", seedream_4_edit_image,
               "enqueue_bytedance_seedream_v4_edit_image_webhook", Edit},
              {needs::Nothing, "text-to-image case", seedream_4_text_to_image,
               "enqueue_bytedance_seedream_v4_text_to_image_webhook", Text}},
    .credits = price_of_fal_model,
};
http::Response bytedance_seedream_v4_multi_function_image_gen_handler(Call& call) { return generate(call, seedream_4); }

// Apart from names and fal endpoints, this differs from seedream_4 in its size table, so "auto" is
// a valid image_size there but not here.
static const GenerationModel seedream_4p5{
    .type = CommonModelType::Seedream4p5,
    .request_name = "BytedanceSeedreamV4p5MultiFunctionImageGenRequest",
    .fields = {{"prompt"},
               {"images", "image_media_tokens"},
               num_images,
               unused_max_images,
               option<sizes_of_4p5>("image_size", "square_hd")},
    .first_steps = generation_steps::multi_function_image,
    .modes = {{needs::Images, "edit image case", seedream_4p5_edit_image,
               "enqueue_bytedance_seedream_v4p5_edit_image_webhook", Edit},
              {needs::Nothing, "text-to-image case", seedream_4p5_text_to_image,
               "enqueue_bytedance_seedream_v4p5_text_to_image_webhook", Text}},
    .credits = price_of_fal_model,
};
http::Response bytedance_seedream_v4p5_multi_function_image_gen_handler(Call& call) {
  return generate(call, seedream_4p5);
}

// The size table is what sets this model apart. A choice of "auto3k" pairs with "auto_3K" and
// carries ThreeK, while the default "square_hd" comes from the shared rows.
static const GenerationModel seedream_5_lite{
    .type = CommonModelType::Seedream5Lite,
    .request_name = "BytedanceSeedream5LiteMultiFunctionImageGenRequest",
    .fields = {{"prompt"},
               {"images", "image_media_tokens"},
               num_images,
               unused_max_images,
               option<sizes_of_5_lite>("image_size", "square_hd")},
    .first_steps = generation_steps::multi_function_image,
    .modes = {{needs::Images, "seedream 5 lite edit image", seedream_5_lite_edit_image,
               "enqueue_bytedance_seedream_v5_lite_edit_image_webhook", Edit},
              {needs::Nothing, "seedream 5 lite text-to-image", seedream_5_lite_text_to_image,
               "enqueue_bytedance_seedream_v5_lite_text_to_image_webhook", Text}},
    .credits = price_of_fal_model,
};
http::Response bytedance_seedream_5_lite_multi_function_image_gen_handler(Call& call) {
  return generate(call, seedream_5_lite);
}
