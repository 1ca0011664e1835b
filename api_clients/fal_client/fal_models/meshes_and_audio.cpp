/*
 * Defines the rows for meshes, splats and audio, grouped by model family. Most prices here are
 * either fixed, through always, or start from a base amount and add cents for the options that the
 * caller turned on. The price functions look options up by field name in the same input that the
 * keys of the row describe, so a renamed key must be renamed in the price function too. Where
 * versions differ only in amounts, the amounts are template arguments, which lets one function
 * serve several rows.
 */
#include "api_clients/fal_client/fal_keys.h"
#include "api_clients/fal_client/fal_models.h"
#include "api_clients/fal_client/fal_prices.h"

namespace fal_models {

using namespace fal_keys;

// safety_checker is a flag that callers can set. It uses the same name as no_safety_checker from
// fal_keys, which is fixed to false, so a row should list just one of them.
static constexpr FalKey guidance_scale = number("guidance_scale"), steps = number("num_inference_steps"),
                        enable_pbr = flag("enable_pbr"), textured_mesh = flag("textured_mesh"),
                        octree_resolution = number("octree_resolution"), safety_checker = flag("enable_safety_checker");

// Hunyuan

static constexpr FalKey input_image_url = sent_as("input_image_url", image_url),
                        input_file_url = required(text("input_file_url")), face_count = number("face_count"),
                        generate_type = word("generate_type", "Normal|LowPoly|Geometry"),
                        generate_type_pro = word("generate_type", "Normal|Geometry"),
                        polygon_type = word("polygon_type", "triangle|quadrilateral"),
                        back_image_url = text("back_image_url"), left_image_url = text("left_image_url"),
                        right_image_url = text("right_image_url"), enable_geometry = flag("enable_geometry"),
                        hunyuan_prompt = at_most(1024, prompt);

// Flags are compared as text, so the value must be exactly true to count.
static bool is_true(const FalInput& input, std::string_view field) { return is(input, field, "true"); }

// The amounts are template arguments because a row takes a function whose one parameter is the
// input. With <16, 48>, a plain mesh costs 16 cents and a textured one 48.
template <uint64_t Plain, uint64_t Textured>
static uint64_t hunyuan3d_2_price(const FalInput& input) {
  return is_true(input, "textured_mesh") ? Textured : Plain;
}

// Adds the price of the options to the price of the shape.
static uint64_t hunyuan3d_price(const FalInput& input, uint64_t shape) {
  // Covers the views of every Hunyuan row, though the version 3 image row offers just the back,
  // left and right ones. The main picture, input_image_url, isn't listed, because it is required
  // and so can't be an extra.
  static constexpr std::string_view further_views[] = {
      "back_image_url",   "left_image_url",       "right_image_url",      "top_image_url",
      "bottom_image_url", "left_front_image_url", "right_front_image_url"};
  // One view is enough, and more of them don't raise the price further.
  bool has_further_views =
      std::ranges::any_of(further_views, [&](std::string_view view) { return input.get(view).has_value(); });
  // Each bool adds as 0 or 1, so an option costs 15 cents. enable_pbr must be true, but for
  // face_count it is enough to be set, whatever the number. A shape of 38 with PBR, a face count
  // and two further views costs 38 + 15 * 3 = 83 cents.
  return shape + 15 * (is_true(input, "enable_pbr") + input.get("face_count").has_value() + has_further_views);
}
// LowPoly costs 45 cents and Geometry 23. Anything else, such as Normal or no type at all, costs
// 38. LowPoly with PBR comes to 45 + 15 = 60 cents.
static uint64_t hunyuan3d_3_price(const FalInput& input) {
  uint64_t shape = is(input, "generate_type", "LowPoly") ? 45 : is(input, "generate_type", "Geometry") ? 23 : 38;
  return hunyuan3d_price(input, shape);
}
// Wraps the function above for rows whose shape has a fixed price. The inner call has two
// arguments, which this template can't take, so it goes to the plain function and doesn't recurse.
template <uint64_t Shape>
static uint64_t hunyuan3d_price(const FalInput& input) {
  return hunyuan3d_price(input, Shape);
}

// Static, so that the array behind the list outlives both rows that use it.
static constexpr Keys hunyuan3d_2 = {input_image_url, textured_mesh, guidance_scale, steps, octree_resolution, seed};

const FalModel hunyuan3d_2p0_image_to_mesh{"fal-ai/hunyuan3d/v2", hunyuan3d_2, hunyuan3d_2_price<16, 48>};
const FalModel hunyuan3d_2p1_image_to_mesh{"fal-ai/hunyuan3d-v21", hunyuan3d_2, hunyuan3d_2_price<30, 90>};
// The version 3 rows for text and images can make LowPoly meshes, so their price has to look at
// generate_type. The pro rows use generate_type_pro, which lacks that word.
const FalModel hunyuan3d_3_text_to_mesh{"fal-ai/hunyuan3d-v3/text-to-3d",
                                        {hunyuan_prompt, face_count, generate_type, polygon_type, enable_pbr},
                                        hunyuan3d_3_price};
const FalModel hunyuan3d_3_image_to_mesh{"fal-ai/hunyuan3d-v3/image-to-3d",
                                         {input_image_url, back_image_url, left_image_url, right_image_url, face_count,
                                          generate_type, polygon_type, enable_pbr},
                                         hunyuan3d_3_price};
// Has no generate_type, so the shape costs a fixed 38 cents. PBR and a face count can raise that
// to 68.
const FalModel hunyuan3d_3_sketch_to_mesh{
    "fal-ai/hunyuan3d-v3/sketch-to-3d", {input_image_url, hunyuan_prompt, face_count, enable_pbr}, hunyuan3d_price<38>};
const FalModel hunyuan3d_3p1_pro_text_to_mesh{"fal-ai/hunyuan-3d/v3.1/pro/text-to-3d",
                                              {hunyuan_prompt, generate_type_pro, face_count, enable_pbr},
                                              hunyuan3d_price<38>};
// Takes all seven further views, but they add 15 cents together, which makes 83 cents the highest
// price.
const FalModel hunyuan3d_3p1_pro_image_to_mesh{
    "fal-ai/hunyuan-3d/v3.1/pro/image-to-3d",
    {input_image_url, back_image_url, left_image_url, right_image_url, text("top_image_url"), text("bottom_image_url"),
     text("left_front_image_url"), text("right_front_image_url"), generate_type_pro, face_count, enable_pbr},
    hunyuan3d_price<38>};
// Starts from the shared prompt because its limit is 200 characters, not the 1024 of
// hunyuan_prompt. Among the keys of this row enable_pbr alone adds to the price, so a mesh costs
// 23 or 38 cents.
const FalModel hunyuan3d_3p1_rapid_text_to_mesh{"fal-ai/hunyuan-3d/v3.1/rapid/text-to-3d",
                                                {at_most(200, prompt), enable_pbr, enable_geometry},
                                                hunyuan3d_price<23>};
const FalModel hunyuan3d_3p1_rapid_image_to_mesh{
    "fal-ai/hunyuan-3d/v3.1/rapid/image-to-3d", {input_image_url, enable_pbr, enable_geometry}, hunyuan3d_price<23>};
// Works on an existing mesh file, so it takes input_file_url and no image or prompt.
const FalModel hunyuan3d_3p1_part{"fal-ai/hunyuan-3d/v3.1/part", {input_file_url}, always<45>};
const FalModel hunyuan3d_3p1_smart_topology{
    "fal-ai/hunyuan-3d/v3.1/smart-topology",
    {input_file_url, word("input_file_type", "glb|obj"), polygon_type, word("face_level", "high|medium|low")},
    always<75>};

// Meshy

static constexpr FalKey model_type = word("model_type", "standard|lowpoly"),
                        topology = word("topology", "quad|triangle"), target_polycount = number("target_polycount"),
                        should_remesh = flag("should_remesh"), symmetry_mode = word("symmetry_mode", "off|auto|on"),
                        pose_mode = word("pose_mode", "a-pose|t-pose"), texture_prompt = text("texture_prompt"),
                        texture_image_url = text("texture_image_url"), enable_rigging = flag("enable_rigging"),
                        rigging_height = number("rigging_height_meters"), enable_animation = flag("enable_animation"),
                        animation = number("animation_action_id");

// The limit of 600 characters applies to prompt and not to texture_prompt. mode, seed and
// enable_prompt_expansion belong to this row alone, while the image row has should_texture.
const FalModel meshy_6_text_to_mesh{
    "fal-ai/meshy/v6/text-to-3d",
    {at_most(600, prompt), word("mode", "preview|full"), seed, model_type, topology, target_polycount, should_remesh,
     symmetry_mode, enable_pbr, pose_mode, flag("enable_prompt_expansion"), texture_prompt, texture_image_url,
     enable_rigging, rigging_height, enable_animation, animation, safety_checker},
    always<80>};
const FalModel meshy_6_image_to_mesh{"fal-ai/meshy/v6/image-to-3d",
                                     {image_url, model_type, topology, target_polycount, symmetry_mode, should_remesh,
                                      flag("should_texture"), enable_pbr, pose_mode, texture_prompt, texture_image_url,
                                      enable_rigging, rigging_height, enable_animation, animation, safety_checker},
                                     always<80>};

// Rodin

static constexpr FalKey tier = word("tier", "Gen-2.5-Minimum|Gen-2.5-Extreme-Low|Gen-2.5-Low"),
                        file_format = word("geometry_file_format", "glb|usdz|fbx|obj|stl"),
                        material = word("material", "PBR|Shaded|All|None"),
                        mesh_option = word("quality_mesh_option",
                                           "Auto|1K Quad|4K Quad|8K Quad|18K Quad|20K Quad|2K Triangle|4K Triangle|"
                                           "8K Triangle|10K Triangle|20K Triangle"),
                        texture_mode = word("texture_mode", "legacy|extreme-low|low|medium|high"),
                        creative = flag("enable_creative_mode"), hd_texture = flag("hd_texture"),
                        texture_delight = flag("texture_delight"), is_micro = flag("is_micro"),
                        ta_pose = sent_as("TAPose", flag("ta_pose")), bbox = record("bbox_condition");

// Callers set the field ta_pose, and the model gets it as TAPose. bbox is a record, not a single
// value.
const FalModel rodin_2p5_fast_text_to_mesh{"fal-ai/hyper3d/rodin/v2.5/text-to-3d/fast",
                                           {prompt, tier, seed, file_format, material, mesh_option, texture_mode,
                                            creative, hd_texture, texture_delight, is_micro, ta_pose, bbox},
                                           always<10>};
// Makes its own prompt key, because the shared one has a default. Here the images are required and
// a prompt that isn't set is left out.
const FalModel rodin_2p5_fast_image_to_mesh{
    "fal-ai/hyper3d/rodin/v2.5/fast",
    {image_urls, text("prompt"), flag("use_original_alpha"), tier, seed, file_format, material, mesh_option,
     texture_mode, creative, hd_texture, texture_delight, is_micro, ta_pose, bbox, flag("preview_render")},
    always<10>};

// Tripo

static constexpr FalKey face_limit = number("face_limit"), texture = flag("texture"), pbr = flag("pbr"),
                        model_seed = number("model_seed"), image_seed = number("image_seed"),
                        texture_seed = number("texture_seed"),
                        texture_quality = word("texture_quality", "standard|detailed"),
                        geometry_quality = word("geometry_quality", "standard|detailed"),
                        texture_alignment = word("texture_alignment", "original_image|geometry"),
                        auto_size = flag("auto_size"), orientation = word("orientation", "default|align_image"),
                        quad = flag("quad");

// Untextured is the price before any option, 10 or 20 cents depending on the row.
template <uint64_t Untextured>
static uint64_t tripo3d_price(const FalInput& input) {
  // Textures count as on unless both texture and pbr are explicitly false. Leaving either one
  // unset therefore costs the same as asking for it.
  bool is_textured = !is(input, "texture", "false") || !is(input, "pbr", "false");
  uint64_t cents = Untextured;
  // texture_quality matters only for a textured mesh, while the geometry and quad charges apply to
  // both sorts. With a base of 10, detailed textures, detailed geometry and quad give 10 + 20 + 20
  // + 5 = 55 cents. With texture and pbr both false, the same options give 35.
  if (is_textured) cents += is(input, "texture_quality", "detailed") ? 20 : 10;
  if (is(input, "geometry_quality", "detailed")) cents += 20;
  return is_true(input, "quad") ? cents + 5 : cents;
}

// The prompt and the negative prompt each have their own limit of 1024 characters. image_seed
// appears in this row alone, since the other two start from the caller's images.
const FalModel tripo3d_h3p1_text_to_mesh{
    "tripo3d/h3.1/text-to-3d",
    {at_most(1024, prompt), at_most(1024, negative_prompt), face_limit, texture, pbr, model_seed, image_seed,
     texture_seed, texture_quality, geometry_quality, auto_size, quad},
    tripo3d_price<10>};
// Starts at 20 cents, twice the base of the text and multiview rows. With neither texture nor pbr
// set, the price is already 30.
const FalModel tripo3d_h3p1_image_to_mesh{
    "tripo3d/h3.1/image-to-3d",
    {image_url, face_limit, texture, pbr, model_seed, texture_seed, texture_quality, geometry_quality,
     texture_alignment, auto_size, orientation, quad},
    tripo3d_price<20>};
// Has the keys of the image row, but with the list image_urls in place of the single image_url.
const FalModel tripo3d_h3p1_multiview_to_mesh{
    "tripo3d/h3.1/multiview-to-3d",
    {image_urls, face_limit, texture, pbr, model_seed, texture_seed, texture_quality, geometry_quality,
     texture_alignment, auto_size, orientation, quad},
    tripo3d_price<10>};

// Splats and audio

const FalModel triposplat_image_to_splat{"tripo3d/triposplat",
                                         {image_url, number("num_gaussians"), steps, guidance_scale,
                                          word("output_format", "ply|splat"), seed, safety_checker},
                                         always<5>};

// A custom voice has an id instead of one of these names.
static constexpr FalKey voice = or_other(
    word("voice",
         "vivi_mixed_en_zh_ja_es_id|mindy_en_es_id_pt_zh|kian_en_zh|cedric_en_zh|sophie_en_zh|jean_en_zh|magnus_en_zh|"
         "mabel_en_zh|nadia_en_zh|opal_en_zh|pearl_en_zh|quentin_en_zh|corinne_mixed_en_zh|esther_mixed_en_zh|"
         "lyla_mixed_en_zh|tracy_es_zh|sandy_es_mixed_en_zh|felix_zh|celeste_zh|monkey_king_zh"));

// Builds image_url anew because the shared constant is required, and speech needs no image. voice
// accepts words outside its list, but sample_rate is limited to the listed numbers.
const FalModel seed_audio_1p0{
    "bytedance/seed-audio-1.0",
    {prompt, voice, list("audio_urls"), text("image_url"), word("output_format", "wav|mp3|pcm|ogg_opus"),
     number("sample_rate", "8000|16000|24000|32000|44100|48000"), number("speed"), number("volume"), number("pitch")},
    always<19>};

namespace per_model_endpoints {
// Unlike the outer row, this one has no price function, so hunyuan3d_price doesn't apply to it.
// Keep the prompt first, as the order of keys is part of what sets these rows apart.
const FalModel hunyuan3d_3_sketch_to_mesh{
    "fal-ai/hunyuan3d-v3/sketch-to-3d",
    {hunyuan_prompt, input_image_url, face_count, generate_type, polygon_type, enable_pbr}};
}  // namespace per_model_endpoints

}  // namespace fal_models
