/*
 * Checks, prices and starts splat generations. The functions here are hooks that splat_kind
 * collects together with the log and error texts, and the shared generate_media and quote_media
 * templates take that table as their template argument. Both handlers therefore work from one set
 * of rules and one translation into a GenerateSplatRequestBuilder. The hooks keep no state and
 * only read the request.
 */
#include "schema/zentile_api_defs/omni_gen/requests.h"
#include "service/web/lumora_web/http_server/endpoints/omni_gen/generation_pipeline.h"

using Request = OmniGenSplatCostAndGenerateRequest;

// The TripoSplat branch returns before the general rules, so that model needs no prompt and takes
// one image, not up to four. A request without a model compares unequal to TripoSplat and falls
// under the general rules.
static Result<void, CommonWebError> validate_splat_request(const Request& request) {
  size_t images = count_of(request.reference_image_media_tokens);
  bool video = request.reference_video_media_token.has_value(), panorama = request.is_panoramic.value_or(false);
  if (request.model == CommonSplatModel::TripoSplat) {
    if (images != 1) return refuse_request("model triposplat requires exactly one reference image");
    if (video) return refuse_request("model triposplat does not support a reference video");
    if (panorama) return refuse_request("model triposplat does not support panoramic input");
    return {};
  }
  // A prompt, an image or a video is enough alone; the rules below then limit how they combine.
  if (!images && !video && !has_prompt(request.prompt))
    return refuse_request("at least one of prompt, reference images, or a reference video must be provided");
  if (images && video) return refuse_request("a reference video cannot be combined with reference images");
  if (images > 4) return refuse_request("at most 4 reference images are supported");
  // Also refuses a panorama made from a prompt or a video alone, since images is 0 there. Two
  // images pass the limit of 4 above but fail here if is_panoramic is set.
  if (panorama && images != 1) return refuse_request("is_panoramic requires exactly one reference image");
  return {};
}

static PromptRecords prompt_records(const Request& request) {
  PromptRecords records{{.maybe_model_type = model_type_of(request.model), .maybe_positive_prompt = request.prompt}};
  records.add(request.reference_image_media_tokens, PromptContextSemanticType::ImageReference);
  records.add(request.reference_video_media_token, PromptContextSemanticType::VideoReference);
  return records;
}

static Result<GenerateSplatRequestBuilder, CommonWebError> hydrate_to_router_request(const Request& request) {
  // Validation lets a missing model through, so this is where such a request ends; the builder
  // below always has a model.
  auto model = TRY(required_model(request.model));
  return GenerateSplatRequestBuilder{.model = model,
                                     .prompt = request.prompt,
                                     .reference_images = request.reference_image_media_tokens,
                                     .reference_video = request.reference_video_media_token,
                                     .is_panoramic = request.is_panoramic,
                                     .disable_recaption = request.disable_recaption,
                                     .idempotency_token = request.idempotency_token};
}

static const MediaKind<Request, GenerateSplatRequestBuilder> splat_kind{
    .validate = validate_splat_request,
    .prompt_records = prompt_records,
    .hydrate = hydrate_to_router_request,
    .rules = {.fal_category = mysql_queries::FalJobCategory::Object,
              .name = "Splat",
              .qualifier = "splat ",
              .build_failed = "Failed to build2 for splat v2 pipeline",
              .price_failed = "Failed to build2 splat cost estimate for v2",
              .finalize_failed = "Failed to finalize v2 splat draft",
              .send_failed = "v2 splat generation failed",
              .jobs = {{RouterProvider::Fal, "fal splat job", "fal splat inference job"},
                       {RouterProvider::WorldLabs, "worldlabs splat job",
                        "worldlabs splat inference job (operation_id={})"}}},
};

http::Response omni_gen_splat_generate_handler(Call& call) { return answer(call, generate_media<splat_kind>); }
http::Response omni_gen_splat_cost_handler(Call& call) { return answer(call, quote_media<splat_kind>); }
