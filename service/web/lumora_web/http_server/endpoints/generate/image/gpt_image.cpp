// The GPT Image models. fal runs GPT Image 1 with our own OpenAI key.
#include "api_clients/fal_client/fal_models.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"
#include "service/web/lumora_web/state/server_state.h"

using namespace fal_models;
using namespace generation_steps;
using enum CommonGenerationMode;

// ---- GPT Image 1.5 ----

static constexpr Choice sizes[] = {
    {"square", "1024x1024", CommonAspectRatio::Square},
    {"wide", "1536x1024", CommonAspectRatio::WideSixteenByNine},
    {"tall", "1024x1536", CommonAspectRatio::TallNineBySixteen},
};
// In this table and the next two, both columns are equal, so a choice keeps its spelling on the
// way to fal.
static constexpr Choice backgrounds[] = {{"auto", "auto"}, {"transparent", "transparent"}, {"opaque", "opaque"}};
// There is no "auto" here, unlike in qualities_of_1, so the two models need separate tables.
static constexpr Choice qualities[] = {{"low", "low"}, {"medium", "medium"}, {"high", "high"}};
static constexpr Choice fidelities[] = {{"low", "low"}, {"high", "high"}};
// These rows have a name but no value to send, unlike the tables above. They list the names that
// go with output_format, and the choice ends up in unused_choice.
static constexpr Choice unused_formats[] = {{"jpeg"}, {"png"}, {"webp"}};

// The mask is used only together with images, and isn't recorded. An empty list of images also makes this an edit.
static Result<void, CommonWebError> look_up_images_and_mask(Generation& generation) {
  const auto& [images, mask] = std::tie(generation.request.images, generation.request.mask);
  // Returning here also skips a mask that came without images, so its token is never looked up.
  if (!images || images->empty()) return {};
  std::vector<mysql_queries::PromptContextItem> items;
  // The images keep the order of the request, and the mask goes in after them. The pop_back()
  // below depends on that.
  for (const auto& image : *images) items.push_back({image, PromptContextSemanticType::ImageReference});
  if (mask) items.push_back({*mask, PromptContextSemanticType::ImageMask});
  // A failed lookup ends the step here, before the mask is taken off the list.
  TRY(look_up_media(generation, std::move(items)));
  // The mask had to be in the list to be looked up, but must not stay among the recorded items.
  // With two images and a mask, three items are looked up and the first two remain. If anything
  // were pushed after the mask, this would drop the wrong item.
  if (mask) generation.context_items.pop_back();
  return {};
}
// The images are looked up after the login check and before the token is used, so a bad image
// token is reported while the request's token is still unused.
static constexpr GenerationStep gpt_image_1p5_steps[] = {
    test_payment_failure, check_token_format,      find_caller,
    require_login,        look_up_images_and_mask, use_token_else_repeated};

// The edit mode stands before the text mode, whose needs::Nothing would fit any request. Keep that
// order when adding a mode.
static const GenerationModel gpt_image_1p5{
    .type = CommonModelType::GptImage1p5,
    .request_name = "GptImage1p5MultiFunctionImageGenRequest",
    .fields = {{"prompt"},
               {"images", "image_media_tokens"},
               {"mask", "mask_image_token"},
               num_images,
               option<sizes>("image_size", "square"),
               option<backgrounds>("background", "auto"),
               option<qualities>("quality", "high"),
               option<fidelities>("input_fidelity", "high"),
               option<unused_formats>("unused_choice", {}, "output_format")},
    .first_steps = gpt_image_1p5_steps,
    .modes = {{needs::Images, "gpt image 1.5 edit image", gpt_image_1p5_edit_image,
               "enqueue_gpt_image_1p5_image_edit_webhook", Edit},
              {needs::Nothing, "gpt image 1.5 text-to-image", gpt_image_1p5_text_to_image,
               "enqueue_gpt_image_1p5_text_to_image_webhook", Text}},
    .credits = price_of_fal_model,
};
http::Response gpt_image_1p5_multi_function_image_gen_handler(Call& call) { return generate(call, gpt_image_1p5); }

// ---- GPT Image 1 ----

static constexpr Choice sizes_of_1[] = {
    {"square", "1024x1024", CommonAspectRatio::Square},
    {"horizontal", "1536x1024", CommonAspectRatio::WideSixteenByNine},
    {"vertical", "1024x1536", CommonAspectRatio::TallNineBySixteen},
};
// Both GPT Image 1 endpoints use this table with "high" as the default, so "auto" applies only
// when a client asks for it.
static constexpr Choice qualities_of_1[] = {{"auto", "auto"}, {"low", "low"}, {"medium", "medium"}, {"high", "high"}};

// Runs through the add_to_input hook of both GPT Image 1 models. trim() removes whitespace around
// the configured key, such as a newline at its end, which would otherwise become part of the key
// that fal receives. Another model on a byok endpoint needs this hook too.
static void add_our_key(const Generation& generation, FalInput& input) {
  input.set("openai_api_key", trim(generation.call.server.openai_api_key));
}

// The same order as gpt_image_1p5_steps without the media lookup, since this endpoint takes no
// images.
static constexpr GenerationStep gpt_image_1_text_steps[] = {test_payment_failure, check_token_format, find_caller,
                                                            require_login, use_token_else_repeated};
static const GenerationModel gpt_image_1_text{
    .type = CommonModelType::GptImage1,
    .request_name = "GenerateGptImage1TextToImageRequest",
    .fields = {{"prompt"},
               option<sizes_of_1>("image_size", "square"),
               num_images,
               option<qualities_of_1>("quality", "high", "image_quality")},
    .first_steps = gpt_image_1_text_steps,
    .modes = {{needs::Nothing, "", gpt_image_1_byok_text_to_image, "enqueue_gpt_image_1_text_to_image_webhook", Text}},
    .credits = price_of_fal_model,
    .add_to_input = add_our_key,
};
http::Response generate_gpt_image_1_text_to_image_handler(Call& call) { return generate(call, gpt_image_1_text); }

// Images are the only mode here. A request without them has no text mode to fall back on, unlike
// in gpt_image_1p5, because text-to-image has its own endpoint above.
static const GenerationModel gpt_image_1_edit{
    .type = CommonModelType::GptImage1,
    .request_name = "GptImage1EditImageRequest",
    .fields = {{"prompt"},
               {"images", "image_media_tokens"},
               option<sizes_of_1>("image_size", "square"),
               num_images,
               option<qualities_of_1>("quality", "high", "image_quality")},
    .first_steps = edit_of_images,
    .modes = {{needs::Images, "", gpt_image_1_byok_edit_image, "enqueue_gpt_image_1_edit_image_webhook", Edit}},
    .credits = price_of_fal_model,
    .add_to_input = add_our_key,
};
http::Response gpt_image_1_edit_image_handler(Call& call) { return generate(call, gpt_image_1_edit); }
