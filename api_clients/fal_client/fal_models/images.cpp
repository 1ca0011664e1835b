/*
 * Defines the rows for making and editing images. A row holds an address and an ordered list of
 * keys, then optionally a price function and a function that changes the input. The price
 * functions in this file read the input and return whole cents, multiplied by the number of
 * images. Keys that several rows share are static constants next to their model family, mostly
 * made by adapting the constants of fal_keys, and a row can adapt them once more, as in
 * required(size).
 */
#include <cmath>

#include "api_clients/fal_client/fal_keys.h"
#include "api_clients/fal_client/fal_models.h"
#include "api_clients/fal_client/fal_prices.h"
#include "api_clients/fal_client/gpt_image_size.h"

namespace fal_models {

using namespace fal_keys;

// Optional as it stands. Rows that can't do without a size wrap it in required, while the others
// leave it out if the caller sets none.
static constexpr FalKey size =
    word("image_size", "square|square_hd|portrait_4_3|portrait_16_9|landscape_4_3|landscape_16_9");

// Flux

static constexpr FalKey very_tolerant = fixed("safety_tolerance", R"("5")"),
                        ultra_ratio = word("aspect_ratio", "1:1|3:2|4:3|16:9|21:9|2:3|3:4|9:16|9:21");

const FalModel flux_1_dev_text_to_image{"fal-ai/flux/dev", {prompt, required(size), num_images, no_safety_checker}};
const FalModel flux_1_dev_edit_image{"fal-ai/flux/dev/image-to-image",
                                     {prompt, image_url, num_images, no_safety_checker, as_png}};
const FalModel flux_1_schnell_text_to_image{"fal-ai/flux/schnell",
                                            {prompt, required(size), num_images, no_safety_checker}};
// Takes no prompt: the result depends on the image and the settings alone.
const FalModel flux_1_schnell_edit_image{"fal-ai/flux/schnell/redux",
                                         {image_url, size, num_images, no_safety_checker, as_png}};
// safety_tolerance is sent as the JSON string "5", not as a number, because the quotes are part of
// the fixed value.
const FalModel flux_pro_11_text_to_image{"fal-ai/flux-pro/v1.1",
                                         {prompt, required(size), num_images, no_safety_checker, very_tolerant, as_png},
                                         per_image<4>};
// This model is given an aspect ratio in place of image_size, and raw is true for every call.
const FalModel flux_pro_11_ultra_text_to_image{
    "fal-ai/flux-pro/v1.1-ultra",
    {prompt, required(ultra_ratio), num_images, fixed("raw", "true"), no_safety_checker, very_tolerant, as_png},
    per_image<6>};
const FalModel flux_pro_kontext_max_edit{"fal-ai/flux-pro/kontext/max",
                                         {prompt, image_url, num_images, as_png, very_tolerant}};
// The shared mask_url is optional, because other edits work without a mask. Infilling needs one,
// so it is made required here.
const FalModel flux_pro_1_infill{"fal-ai/flux-pro/v1/fill",
                                 {prompt, image_url, required(mask_url), num_images, very_tolerant, as_png}};
const FalModel flux_dev_juggernaut_infill{"rundiffusion-fal/juggernaut-flux-lora/inpainting",
                                          {prompt, image_url, required(mask_url), num_images, as_png}};

// GPT Image

static constexpr FalKey quality = word("quality", "low|medium|high"),
                        background = word("background", "auto|transparent|opaque"),
                        fidelity = word("input_fidelity", "low|high"),
                        format = with_default(R"("png")", word("output_format", "jpeg|png|webp")),
                        mask_image_url = sent_as("mask_image_url", mask_url), prompt_1 = at_least(2, prompt),
                        prompt_1p5 = at_least(2, at_most(32'000, prompt));

// Unlike the plain quality key, quality_1_byok also accepts auto. The API key is marked both
// required and secret, so keep both wrappers if this constant changes.
static constexpr FalKey size_1 = word("image_size", "auto|1024x1024|1536x1024|1024x1536"),
                        quality_1_byok = word("quality", "auto|low|medium|high"),
                        openai_api_key = secret(required(text("openai_api_key")));

// Charges 1 cent an image for low, 4 for medium and 17 for anything else, which includes auto as
// well as high. Three medium images cost 3 * 4 = 12 cents. num_images is dereferenced without a
// check, so a row that uses this function must list the key with a default, as both byok rows do.
static uint64_t gpt_image_1_byok_price(const FalInput& input) {
  uint64_t cents = is(input, "quality", "low") ? 1 : is(input, "quality", "medium") ? 4 : 17;
  return cents * *input.get_number("num_images");
}

const FalModel gpt_image_1_text_to_image{"fal-ai/gpt-image-1/text-to-image",
                                         {prompt_1, size_1, quality, num_images, background, format}};
// mask_image_url is the shared mask_url with another name: callers fill the field mask_url, and
// this model gets it as mask_image_url. The GPT Image 2 rows use mask_url unchanged.
const FalModel gpt_image_1_edit_image{
    "fal-ai/gpt-image-1/edit-image",
    {prompt_1, image_urls, mask_image_url, size_1, quality, fidelity, num_images, background, format}};
// Size and quality are required here, though the plain rows leave them optional. The prompt is the
// shared one, without the minimum of 2 characters.
const FalModel gpt_image_1_byok_text_to_image{
    "fal-ai/gpt-image-1/text-to-image/byok",
    {prompt, required(size_1), num_images, required(quality_1_byok), openai_api_key},
    gpt_image_1_byok_price};
const FalModel gpt_image_1_byok_edit_image{
    "fal-ai/gpt-image-1/edit-image/byok",
    {prompt, image_urls, required(size_1), num_images, required(quality_1_byok), openai_api_key},
    gpt_image_1_byok_price};

// Has no auto, unlike size_1, so the price function can tell the shape from the size.
static constexpr FalKey size_1p5 = word("image_size", "1024x1024|1536x1024|1024x1536");

// A missing size counts as square. Low costs 1 cent in any shape, high costs 13 or 20, and any
// other quality costs 3 or 5, the larger amount being for an oblong image. The line for high must
// come after the first choice, because it overwrites it: two high images of 1536x1024 start at 5
// cents, go to 20, and cost 40 in total.
static uint64_t gpt_image_1p5_price(const FalInput& input) {
  bool is_oblong = input.get("image_size").value_or("1024x1024") != "1024x1024";
  uint64_t cents = is(input, "quality", "low") ? 1 : is_oblong ? 5 : 3;
  if (is(input, "quality", "high")) cents = is_oblong ? 20 : 13;
  return cents * *input.get_number("num_images");
}

const FalModel gpt_image_1p5_text_to_image{
    "fal-ai/gpt-image-1.5", {prompt_1p5, size_1p5, background, quality, num_images, format}, gpt_image_1p5_price};
const FalModel gpt_image_1p5_edit_image{
    "fal-ai/gpt-image-1.5/edit",
    {prompt_1p5, image_urls, mask_image_url, size_1p5, background, quality, fidelity, num_images, format},
    gpt_image_1p5_price};

// If a resolution is set, the size is sent in pixels, unless it is "auto".
static constexpr FalKey size_2 = or_record(size),
                        size_2_or_auto = or_record(
                            word("image_size",
                                 "auto|square|square_hd|portrait_4_3|portrait_16_9|landscape_4_3|landscape_16_9")),
                        resolution_2 = unsent(word("resolution", "1K|2K|3K|4K"));

// The nullptr fills the place of the price function, so that complete_gpt_image_2 lands in the
// next one. resolution_2 is accepted from the caller but is not itself sent, and size_2 may be a
// record so that it can hold pixels in place of a word. This row offers no auto size, but the edit
// row does.
const FalModel gpt_image_2_text_to_image{"openai/gpt-image-2",
                                         {prompt_1p5, size_2, resolution_2, quality, num_images, format},
                                         nullptr,
                                         complete_gpt_image_2};
const FalModel gpt_image_2_edit_image{
    "openai/gpt-image-2/edit",
    {prompt_1p5, image_urls, mask_url, size_2_or_auto, resolution_2, quality, num_images, format},
    nullptr,
    complete_gpt_image_2};

// Adds auto, xhigh and max to the plain quality words. The shortest prompt is 1 character here,
// against 2 for the earlier GPT Image models with a minimum.
static constexpr FalKey quality_2p5 = word("quality", "auto|low|medium|high|xhigh|max"),
                        compression = number("output_compression"), prompt_2p5 = at_least(1, at_most(32'000, prompt));
// Keys is an initializer_list, which only refers to its array. Because this constant is static,
// the array lasts for the whole program and both text rows can share it. Don't turn it into a
// local variable.
static constexpr Keys gpt_image_2p5_text = {prompt_2p5,  size_2_or_auto, resolution_2, background,
                                            quality_2p5, num_images,     format,       compression};
// The same keys as for text, with the required image_urls and the optional mask_url after the
// prompt.
static constexpr Keys gpt_image_2p5_edit = {prompt_2p5, image_urls,  mask_url,   size_2_or_auto, resolution_2,
                                            background, quality_2p5, num_images, format,         compression};

// The flare and sunburst rows differ in their addresses alone. A change to the shared keys, price
// or completion therefore affects all four.
const FalModel gpt_image_2p5_flare_text_to_image{"openai/gpt-image-2.5/flare/text-to-image", gpt_image_2p5_text,
                                                 gpt_image_2p5_price, complete_gpt_image_2p5};
const FalModel gpt_image_2p5_flare_edit_image{"openai/gpt-image-2.5/flare/edit", gpt_image_2p5_edit,
                                              gpt_image_2p5_price, complete_gpt_image_2p5};
const FalModel gpt_image_2p5_sunburst_text_to_image{"openai/gpt-image-2.5/sunburst/text-to-image", gpt_image_2p5_text,
                                                    gpt_image_2p5_price, complete_gpt_image_2p5};
const FalModel gpt_image_2p5_sunburst_edit_image{"openai/gpt-image-2.5/sunburst/edit", gpt_image_2p5_edit,
                                                 gpt_image_2p5_price, complete_gpt_image_2p5};

// Nano Banana

static constexpr FalKey ratio = word("aspect_ratio", "1:1|5:4|4:3|3:2|16:9|21:9|4:5|3:4|2:3|9:16"),
                        ratio_or_auto = word("aspect_ratio", "auto|1:1|5:4|4:3|3:2|16:9|21:9|4:5|3:4|2:3|9:16"),
                        half_to_4k = word("resolution", "0.5K|1K|2K|4K"), to_4k = word("resolution", "1K|2K|4K"),
                        most_tolerant = fixed("safety_tolerance", R"("6")"),
                        banana_prompt = at_least(3, at_most(50'000, prompt));

// 0.5K costs 8 cents an image and 4K costs 30. Everything else, so 1K, 2K or no resolution, costs
// 15: four images at 2K cost 60 cents. As in the other price functions, num_images must have a
// value.
static uint64_t nano_banana_2_price(const FalInput& input) {
  uint64_t cents = is(input, "resolution", "0.5K") ? 8 : is(input, "resolution", "4K") ? 30 : 15;
  return cents * *input.get_number("num_images");
}
// Has no case for 0.5K, because the pro rows use to_4k, which doesn't offer it. Two images at 4K
// cost 60 cents.
static uint64_t nano_banana_pro_price(const FalInput& input) {
  return (is(input, "resolution", "4K") ? 30 : 15) * *input.get_number("num_images");
}

const FalModel gemini_25_flash_text_to_image{
    "fal-ai/gemini-25-flash-image", {banana_prompt, num_images, as_png, ratio}, per_image<4>};
const FalModel gemini_25_flash_edit{
    "fal-ai/gemini-25-flash-image/edit", {banana_prompt, image_urls, num_images, as_png, ratio_or_auto}, per_image<4>};
// Accepts auto as the aspect ratio even without an input image, which the Gemini 2.5 Flash and pro
// text rows don't.
const FalModel nano_banana_2_text_to_image{
    "fal-ai/nano-banana-2",
    {banana_prompt, ratio_or_auto, half_to_4k, num_images, most_tolerant, as_png},
    nano_banana_2_price};
const FalModel nano_banana_2_edit_image{
    "fal-ai/nano-banana-2/edit",
    {banana_prompt, image_urls, ratio_or_auto, half_to_4k, num_images, as_png, most_tolerant},
    nano_banana_2_price};
// Sends no safety_tolerance, unlike the nano_banana_2 rows.
const FalModel nano_banana_pro_text_to_image{
    "fal-ai/nano-banana-pro", {banana_prompt, ratio, to_4k, num_images, as_png}, nano_banana_pro_price};
const FalModel nano_banana_pro_edit_image{"fal-ai/nano-banana-pro/edit",
                                          {banana_prompt, image_urls, ratio_or_auto, to_4k, num_images, as_png},
                                          nano_banana_pro_price};

// Seedream

static constexpr FalKey size_4 = word("image_size",
                                      "square|square_hd|portrait_4_3|portrait_16_9|landscape_4_3|landscape_16_9|"
                                      "auto|auto_2K|auto_4K"),
                        size_4p5 = word("image_size",
                                        "square|square_hd|portrait_4_3|portrait_16_9|landscape_4_3|landscape_16_9|"
                                        "auto_2K|auto_4K"),
                        size_5 = word("image_size",
                                      "square|square_hd|portrait_4_3|portrait_16_9|landscape_4_3|landscape_16_9|"
                                      "auto_2K|auto_3K"),
                        maybe_num_images = number("num_images", "1|2|3|4"),
                        max_images = number("max_images", "1|2|3|4"),
                        enhanced = fixed("enhance_prompt_mode", R"("standard")");

// maybe_num_images has no default, so unlike num_images it is left out unless the caller sets it.
// The two version 4 rows are the ones that fix enhance_prompt_mode, and their size key is the one
// that accepts a plain auto.
const FalModel seedream_4_text_to_image{"fal-ai/bytedance/seedream/v4/text-to-image",
                                        {prompt, size_4, maybe_num_images, max_images, enhanced, no_safety_checker},
                                        per_image<3>};
const FalModel seedream_4_edit_image{
    "fal-ai/bytedance/seedream/v4/edit",
    {prompt, image_urls, size_4, maybe_num_images, max_images, enhanced, no_safety_checker},
    per_image<3>};
// size_4p5 drops the plain auto but keeps auto_2K and auto_4K.
const FalModel seedream_4p5_text_to_image{"fal-ai/bytedance/seedream/v4.5/text-to-image",
                                          {prompt, size_4p5, maybe_num_images, max_images, no_safety_checker},
                                          per_image<4>};
const FalModel seedream_4p5_edit_image{"fal-ai/bytedance/seedream/v4.5/edit",
                                       {prompt, image_urls, size_4p5, maybe_num_images, max_images, no_safety_checker},
                                       per_image<4>};
// size_5 offers auto_3K where size_4p5 has auto_4K, so the two can't be merged.
const FalModel seedream_5_lite_text_to_image{"fal-ai/bytedance/seedream/v5/lite/text-to-image",
                                             {prompt, size_5, maybe_num_images, max_images, no_safety_checker},
                                             per_image<4>};
const FalModel seedream_5_lite_edit_image{"fal-ai/bytedance/seedream/v5/lite/edit",
                                          {prompt, image_urls, size_5, maybe_num_images, max_images, no_safety_checker},
                                          per_image<4>};
const FalModel seededit_3_edit{"fal-ai/bytedance/seededit/v3/edit-image", {prompt, image_url}};

// Qwen, camera angles, background removal

static constexpr FalKey horizontal_angle = number("horizontal_angle"), vertical_angle = number("vertical_angle"),
                        zoom = number("zoom"), lora_scale = number("lora_scale"),
                        guidance_scale = number("guidance_scale"), steps = number("num_inference_steps");

// These models accept only horizontal angles from 0 to 360 degrees.
static void normalize_horizontal_angle(FalInput& input) {
  // A missing angle is read as 0, which is in range, so the function returns and the key stays
  // unset. Text that isn't a number is also left as it is. Both 0 and 360 count as valid, so 360
  // isn't turned into 0.
  auto angle = json::read<double>(input.get("horizontal_angle").value_or("0"));
  if (!angle || (*angle >= 0 && *angle <= 360)) return;
  // std::fmod keeps the sign of the angle, so a negative rest needs one more turn: 450 gives 90,
  // while -90 gives -90 and then 270.
  double rest = std::fmod(*angle, 360);
  input.set("horizontal_angle", rest < 0 ? rest + 360 : rest);
}

const FalModel qwen_image_edit{
    "fal-ai/qwen-image-edit",
    {prompt, image_url, size, num_images, as_png, negative_prompt, word("acceleration", "none|regular|high")},
    per_image<3>};
// Has no prompt, since the angles and the zoom describe the edit. The last argument corrects the
// horizontal angle in the input.
const FalModel flux_2_lora_edit_image_angle{"fal-ai/flux-2-lora-gallery/multiple-angles",
                                            {image_urls, horizontal_angle, vertical_angle, zoom, lora_scale, size,
                                             guidance_scale, steps, maybe_num_images, no_safety_checker, as_png},
                                            per_image<2>,
                                            normalize_horizontal_angle};
// Extra wording goes in additional_prompt, which has no default and is left out if unset, unlike
// the shared prompt.
const FalModel qwen_edit_2511_edit_image_angle{
    "fal-ai/qwen-image-edit-2511-multiple-angles",
    {image_urls, horizontal_angle, vertical_angle, zoom, text("additional_prompt"), lora_scale, size, guidance_scale,
     steps, maybe_num_images, no_safety_checker, as_png},
    per_image<4>,
    normalize_horizontal_angle};
const FalModel rembg_remove_background{"fal-ai/imageutils/rembg", {image_url}};

}  // namespace fal_models
