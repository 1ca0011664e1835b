/*
 * Serves image generation and image cost quotes from one request type. Both handlers hand the call
 * to generic media templates, parameterised by a shared descriptor that supplies the
 * image-specific hooks, log texts and job labels. Because the two routes share one hydrate hook, a
 * change to how request fields map to the router builder affects quotes and generation together. A
 * separate pricing function reuses that mapping without needing a call object.
 */
#include "service/web/lumora_web/http_server/endpoints/omni_gen/media_kinds.h"

using Request = OmniGenImageCostAndGenerateRequest;

static PromptRecords prompt_records(const Request& request) {
  // Reference images alone decide the mode: Edit when the field tests true, Text otherwise.
  // Quality, angles and zoom reach the router builder but are not recorded here.
  auto mode = request.image_media_tokens ? CommonGenerationMode::Edit : CommonGenerationMode::Text;
  PromptRecords records{{.maybe_model_type = model_type_of(request.model),
                         .maybe_positive_prompt = request.prompt,
                         .maybe_generation_mode = mode,
                         .maybe_aspect_ratio = request.aspect_ratio,
                         .maybe_resolution = request.resolution,
                         .maybe_batch_count = request.image_batch_count}};
  // Runs in Text mode too, so add also receives the field when it tests false.
  records.add(request.image_media_tokens, PromptContextSemanticType::ImageReference);
  return records;
}

static Result<GenerateImageRequestBuilder, CommonWebError> hydrate_to_router_request(const Request& request) {
  // The one early return here: a model error goes back to the caller before any builder exists,
  // while the other fields are copied unchecked.
  auto model = TRY(required_model(request.model));
  return GenerateImageRequestBuilder{.model = model,
                                     .prompt = request.prompt,
                                     .image_inputs = request.image_media_tokens,
                                     .image_batch_count = request.image_batch_count,
                                     .aspect_ratio = request.aspect_ratio,
                                     .resolution = request.resolution,
                                     .quality = request.quality,
                                     .horizontal_angle = request.adjust_horizontal_angle,
                                     .vertical_angle = request.adjust_vertical_angle,
                                     .zoom = request.adjust_zoom,
                                     .idempotency_token = request.idempotency_token};
}

// The handlers use this object as a template argument, so it must keep static storage and be
// declared before them.
const ImageKind image_kind{
    .prompt_records = prompt_records,
    .hydrate = hydrate_to_router_request,
    .rules = {.fal_category = mysql_queries::FalJobCategory::Image,
              .records_costs = false,
              .has_job_for_each_order = true,
              .name = "Image",
              .qualifier = "image ",
              .build_failed = "Failed to build2 for image v2 pipeline",
              .price_failed = "Failed to build image cost request",
              .finalize_failed = "Failed to finalize image v2 draft",
              .send_failed = "v2 image generation failed",
              .jobs = {{RouterProvider::Fal, "fal image job", "fal inference job (image)"},
                       {RouterProvider::VezeroWeb, "vezero_web image job(s)",
                        "vezero_web inference job (image, order_id={})"}}},
};

// A hydration error is returned as an error, never as a price of zero.
Result<uint64_t, CommonWebError> least_price(const Request& request) {
  return credits_to_charge(build2(TRY(hydrate_to_router_request(request))));
}

http::Response omni_gen_image_generate_handler(Call& call) { return answer(call, generate_media<image_kind>); }
http::Response omni_gen_image_cost_handler(Call& call) { return answer(call, quote_media<image_kind>); }
