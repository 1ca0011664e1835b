// The Hunyuan models, which make meshes. They are free and need no login.
#include "api_clients/fal_client/fal_models.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"

using namespace fal_models;
using namespace generation_steps;
using enum PromptContextSemanticType;

// ---- Hunyuan 2: from one image ----

static Result<void, CommonWebError> record_image(Generation& generation) {
  // The image is dereferenced without a check, which relies on require_image standing earlier in
  // hunyuan_2_steps. The assignment replaces any items already there.
  generation.context_items = {{*generation.request.image, ImageReference}};
  return {};
}
// require_image must come before the last two steps, which need the token of the image.
// record_image comes after the lookup, so an image that can't be found isn't recorded.
static constexpr GenerationStep hunyuan_2_steps[] = {
    find_caller, require_image, check_token_format, use_token_else_invalid, look_up_image, record_image};
// Sets the texture for both Hunyuan 2 models, whatever the request says. They have no field for
// it, so clients can't turn it off.
static void add_texture(const Generation&, FalInput& input) { input.set("textured_mesh", true); }

static const GenerationModel hunyuan_2p0{
    .type = CommonModelType::Hunyuan3d2p0,
    .request_name = "GenerateHunyuan20ImageTo3dRequest",
    .fields = {{"image", "media_file_token"}},
    .first_steps = hunyuan_2_steps,
    .modes = {{needs::Image, "", hunyuan3d_2p0_image_to_mesh, "enqueue_hunyuan2_image_to_3d_webhook"}},
    .add_to_input = add_texture,
};
http::Response generate_hunyuan_2_0_image_to_3d_handler(Call& call) { return generate(call, hunyuan_2p0); }

// Shares its steps and texture hook with hunyuan_2p0, so a change to either affects both
// endpoints.
static const GenerationModel hunyuan_2p1{
    .type = CommonModelType::Hunyuan3d2p1,
    .request_name = "GenerateHunyuan21ImageTo3dRequest",
    .fields = {{"image", "media_file_token"}},
    .first_steps = hunyuan_2_steps,
    .modes = {{needs::Image, "", hunyuan3d_2p1_image_to_mesh, "enqueue_hunyuan_3d_2_1_image_to_3d_webhook"}},
    .add_to_input = add_texture,
};
http::Response generate_hunyuan_2_1_image_to_3d_handler(Call& call) { return generate(call, hunyuan_2p1); }

// ---- Hunyuan 3: from a prompt, from images of up to four sides, or from a prompt and a sketch ----

static constexpr Choice kinds[] = {{"normal", "Normal"}, {"low_poly", "LowPoly"}, {"geometry", "Geometry"}};
// Like generate_type, this option has no default, so a request that leaves it out makes no choice.
static constexpr Choice polygons[] = {{"triangle", "triangle"}, {"quadrilateral", "quadrilateral"}};

// Collects the sides that were sent, in a fixed order that starts with the main image. With just
// image and left_image, two items are looked up. With a prompt alone the list is empty, and the
// lookup still runs.
static Result<void, CommonWebError> look_up_sides(Generation& generation) {
  const PerModelRequest& request = generation.request;
  std::vector<mysql_queries::PromptContextItem> items;
  // Pointers to the optionals let the loop test each side without copying its token.
  for (const auto* side : {&request.image, &request.back_image, &request.left_image, &request.right_image})
    if (*side) items.push_back({**side, ImageReference});
  return look_up_media(generation, std::move(items));
}
// There is no require_login, so anonymous callers pass. The sides are looked up before the token
// is used.
static constexpr GenerationStep hunyuan_3_steps[] = {test_payment_failure, find_caller, check_token_format,
                                                     look_up_sides, use_token_else_repeated};
// Runs for all three modes, since the hook belongs to the model and not to a mode. The main image
// isn't set here. A missing side or face_count is passed on as an empty optional, but enable_pbr
// falls back to true, so only an explicit false turns it off.
static void add_sides_and_surface(const Generation& generation, FalInput& input) {
  const PerModelRequest& request = generation.request;
  input.set("back_image_url", generation.url_of(request.back_image))
      .set("left_image_url", generation.url_of(request.left_image))
      .set("right_image_url", generation.url_of(request.right_image))
      .set("face_count", request.face_count)
      .set("enable_pbr", request.enable_pbr.value_or(true));
}

// The mode that needs both a prompt and an image comes first, because such a request also meets
// the needs of each of the other two. If it stood last, a sketch with a prompt could be taken for
// plain text-to-3d. A request with neither fits no mode.
static const GenerationModel hunyuan_3{
    .type = CommonModelType::Hunyuan3d3,
    .request_name = "Hunyuan3dV3MultiFunctionObjectGenRequest",
    .fields = {{"prompt"},
               {"image", "image_media_token"},
               {"back_image", "back_image_media_token"},
               {"left_image", "left_image_media_token"},
               {"right_image", "right_image_media_token"},
               {"face_count"},
               option<kinds>("generate_type"),
               option<polygons>("polygon_type"),
               {"enable_pbr"}},
    .first_steps = hunyuan_3_steps,
    .modes = {{needs::Prompt | needs::Image, "hunyuan3d v3 sketch-to-3d mode",
               per_model_endpoints::hunyuan3d_3_sketch_to_mesh, "enqueue_hunyuan3d_v3_sketch_to_3d_webhook"},
              {needs::Prompt, "hunyuan3d v3 text-to-3d mode", hunyuan3d_3_text_to_mesh,
               "enqueue_hunyuan3d_v3_text_to_3d_webhook"},
              {needs::Image, "hunyuan3d v3 image-to-3d mode", hunyuan3d_3_image_to_mesh,
               "enqueue_hunyuan3d_v3_image_to_3d_webhook"}},
    .add_to_input = add_sides_and_surface,
};
http::Response generate_hunyuan3d_v3_multi_function_object_handler(Call& call) { return generate(call, hunyuan_3); }
