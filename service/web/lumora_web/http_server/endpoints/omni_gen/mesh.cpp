#include "schema/zentile_api_defs/omni_gen/requests.h"
#include "service/web/lumora_web/http_server/endpoints/omni_gen/generation_pipeline.h"

using enum CommonMeshModel;
using Request = OmniGenMeshCostAndGenerateRequest;

namespace {

enum class MadeFrom : uint8_t { Image, ImageOrPrompt, ViewsOrPrompt, SketchAndPrompt, Mesh };

struct MeshRules {
  MadeFrom made_from;
  uint64_t fewest_faces = 0, most_faces = UINT64_MAX;
  size_t most_references = 1;
};

MeshRules rules_of(CommonMeshModel model) {
  switch (model) {
    case Hunyuan3d2p0:
    case Hunyuan3d2p1: return {MadeFrom::Image, 40'000, 1'500'000};
    case Hunyuan3d3:
    case Hunyuan3d3p1Pro: return {MadeFrom::ViewsOrPrompt, 40'000, 1'500'000};
    case Hunyuan3d3Sketch: return {MadeFrom::SketchAndPrompt, 40'000, 1'500'000};
    case Hunyuan3d3p1Rapid: return {MadeFrom::ImageOrPrompt};
    case Hunyuan3d3p1Part:
    case Hunyuan3d3p1SmartTopology: return {MadeFrom::Mesh};
    case Tripo3dH3p1: return {MadeFrom::ViewsOrPrompt, 1000, 2'000'000};
    case MeshyV6: return {MadeFrom::ImageOrPrompt, 100, 300'000};
    case Rodin2p5Fast: return {.made_from = MadeFrom::ImageOrPrompt, .most_references = 5};
  }
  std::unreachable();
}

Result<void, CommonWebError> validate_inputs(const Request& request, MadeFrom made_from) {
  auto refuse = [&](std::string_view rule) {
    return refuse_request(fmt::format("model {} {}", variant_name(*request.model), rule));
  };
  bool prompt = has_prompt(request.prompt);
  bool image = count_of(request.reference_image_media_tokens) > 0 || request.front_image_media_token;
  bool sides = request.back_image_media_token || request.left_image_media_token || request.right_image_media_token;

  if (made_from == MadeFrom::Mesh) {
    if (!request.input_mesh_media_token) return refuse("requires an input mesh (input_mesh_media_token)");
    if (image || sides) return refuse("takes an input mesh, not images");
    if (prompt) return refuse("does not take a prompt");
    return {};
  }
  if (request.input_mesh_media_token) return refuse("does not take an input mesh");
  if (made_from == MadeFrom::SketchAndPrompt) {
    if (!image || !prompt) return refuse_request("model hunyuan_3d_3_sketch requires both a sketch image and a prompt");
    if (sides) return refuse_request("model hunyuan_3d_3_sketch does not support multi-view input");
    return {};
  }
  if (made_from == MadeFrom::Image && !image) return refuse("requires exactly one input image");
  if (!image && !prompt) return refuse("requires an input image or a prompt");
  if (sides && made_from != MadeFrom::ViewsOrPrompt) return refuse("does not support multi-view input");
  if (sides && !image) return refuse_request("multi-view side images require a front/reference image");
  // Tripo identifies the images by their positions (front, left, back, right), so none may be missing in between.
  if (request.model == Tripo3dH3p1) {
    if (sides && !request.left_image_media_token) return refuse("requires a left image with a back or right one");
    if (request.right_image_media_token && !request.back_image_media_token)
      return refuse("requires a back image with a right one");
  }
  return {};
}

Result<void, CommonWebError> validate_mesh_request(const Request& request) {
  if (!request.model) return {};
  auto rules = rules_of(*request.model);
  auto model = variant_name(*request.model);
  size_t references = count_of(request.reference_image_media_tokens);
  if (references > rules.most_references)
    return refuse_request(
        fmt::format("at most {} reference image(s) supported for model {}; use the front/back/left/right fields for "
                    "multi-view input",
                    rules.most_references, model));
  if (references && request.front_image_media_token)
    return refuse_request("provide either reference_image_media_tokens or front_image_media_token, not both");
  TRY(validate_inputs(request, rules.made_from));
  if (auto faces = request.face_count; faces && (*faces < rules.fewest_faces || *faces > rules.most_faces))
    return refuse_request(
        fmt::format("face_count must be between {} and {} for model {}", rules.fewest_faces, rules.most_faces, model));
  return {};
}

PromptRecords prompt_records(const Request& request) {
  auto type = request.model == Hunyuan3d3Sketch ? CommonModelType::Hunyuan3d3 : model_type_of(request.model);
  PromptRecords records{.prompt = {.maybe_model_type = type, .maybe_positive_prompt = request.prompt},
                        .unrecorded_input = request.input_mesh_media_token};
  records.add(request.reference_image_media_tokens, PromptContextSemanticType::ImageReference);
  for (const auto& view : {request.front_image_media_token, request.back_image_media_token,
                           request.left_image_media_token, request.right_image_media_token})
    records.add(view, PromptContextSemanticType::ImageReference);
  return records;
}

Result<GenerateMeshRequestBuilder, CommonWebError> hydrate_to_router_request(const Request& request) {
  auto model = TRY(required_model(request.model));
  return GenerateMeshRequestBuilder{.model = model,
                                    .prompt = request.prompt,
                                    .reference_images = request.reference_image_media_tokens,
                                    .front_image = request.front_image_media_token,
                                    .back_image = request.back_image_media_token,
                                    .left_image = request.left_image_media_token,
                                    .right_image = request.right_image_media_token,
                                    .input_mesh = request.input_mesh_media_token,
                                    .face_count = request.face_count,
                                    .polygon_type = request.polygon_type,
                                    .enable_pbr = request.enable_pbr,
                                    .enable_texture = request.enable_texture,
                                    .texture_quality = request.texture_quality,
                                    .geometry_quality = request.geometry_quality,
                                    .mesh_output_type = request.mesh_output_type,
                                    .idempotency_token = request.idempotency_token};
}

const MediaKind<Request, GenerateMeshRequestBuilder> mesh_kind{
    .validate = validate_mesh_request,
    .prompt_records = prompt_records,
    .hydrate = hydrate_to_router_request,
    .rules = {.fal_category = mysql_queries::FalJobCategory::Object,
              .name = "Mesh",
              .qualifier = "mesh ",
              .build_failed = "Failed to build2 for mesh v2 pipeline",
              .price_failed = "Failed to build2 mesh cost estimate for v2",
              .finalize_failed = "Failed to finalize v2 mesh draft",
              .send_failed = "v2 mesh generation failed",
              .jobs = {{RouterProvider::Fal, "fal mesh job", "fal mesh inference job"}}},
};

}  // namespace

http::Response omni_gen_mesh_generate_handler(Call& call) { return answer(call, generate_media<mesh_kind>); }
http::Response omni_gen_mesh_cost_handler(Call& call) { return answer(call, quote_media<mesh_kind>); }
