// Models that can only change images: by following an instruction, moving the camera or removing the background.
#include "api_clients/fal_client/fal_models.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"

using namespace fal_models;
using namespace generation_steps;
using enum CommonGenerationMode;

// ---- Following an instruction ----

static Result<void, CommonWebError> look_up_source(Generation& generation) {
  const MediaFileToken& image = *generation.request.image;
  auto found = fetch_media(generation, {image});
  if (!found && found.error().status_code() == 400)
    return fail(CommonWebError::bad_input("No media files found for provided tokens"));
  TRY(std::move(found));
  generation.context_items = {{image, PromptContextSemanticType::ImageSource}};
  return {};
}
static constexpr GenerationStep edit_steps[] = {test_payment_failure, find_caller,    require_login,
                                                check_token_format,   look_up_source, use_token_else_repeated};
static constexpr GenerationStep edit_steps_without_login[] = {test_payment_failure, find_caller, check_token_format,
                                                              look_up_source, use_token_else_repeated};
static constexpr RequestField source = required_media("image", "image_media_token");

static constexpr Choice accelerations[] = {{"None", "none"}, {"Regular", "regular"}, {"High", "high"}};
static const GenerationModel qwen{
    .type = CommonModelType::Qwen,
    .request_name = "QwenEditImageRequest",
    .fields = {source, {"prompt"}, {"negative_prompt"}, option<accelerations>("acceleration"), num_images},
    .first_steps = edit_steps,
    .modes = {{needs::Image, "", qwen_image_edit, "enqueue_qwen_image_edit_webhook", Edit}},
    .credits = price_of_fal_model,
};
http::Response qwen_edit_image_handler(Call& call) { return generate(call, qwen); }

static const GenerationModel flux_pro_kontext_max{
    .type = CommonModelType::FluxProKontextMax,
    .request_name = "FluxProKontextMaxEditImageRequest",
    .fields = {{"prompt"}, source, num_images},
    .first_steps = edit_steps,
    .modes = {{needs::Image, "", flux_pro_kontext_max_edit, "enqueue_flux_pro_kontext_max_edit_webook", Edit}},
};
http::Response flux_pro_kontext_max_edit_image_handler(Call& call) { return generate(call, flux_pro_kontext_max); }

static const GenerationModel seededit_3{
    .type = CommonModelType::Seededit3,
    .request_name = "SeedEdit3EditImageRequest",
    .fields = {source, {"prompt"}},
    .first_steps = edit_steps_without_login,
    .modes = {{needs::Image, "", seededit_3_edit, "enqueue_seededit_v3_image_edit_webhook", Edit}},
};
http::Response seededit_3_edit_image_handler(Call& call) { return generate(call, seededit_3); }

static constexpr Choice unused_qualities[] = {{"auto"}, {"low"}, {"medium"}, {"high"}};
static const GenerationModel gemini_25_flash{
    .type = CommonModelType::Gemini25Flash,
    .request_name = "Gemini25FlashEditImageRequest",
    .fields = {{"prompt"},
               {"images", "image_media_tokens"},
               num_images,
               option<unused_qualities>("unused_choice", {}, "image_quality")},
    .first_steps = edit_of_images,
    .modes = {{needs::Images, "", gemini_25_flash_edit, "enqueue_gemini_25_flash_edit_webhook", Edit}},
};
http::Response gemini_25_flash_edit_image_handler(Call& call) { return generate(call, gemini_25_flash); }

// ---- Moving the camera ----

static constexpr RequestField maybe_num_images = option<image_counts>("num_images");

static Result<void, CommonWebError> look_up_view(Generation& generation) {
  return look_up_media(generation, {{*generation.request.image, PromptContextSemanticType::ImageSource}});
}
static constexpr GenerationStep angle_steps[] = {check_token_format, find_caller, require_login, look_up_view,
                                                 use_token_else_repeated};
static void add_camera(const Generation& generation, FalInput& input) {
  const PerModelRequest& request = generation.request;
  input.set("image_urls", std::vector{*generation.url_of(request.image)})
      .set("horizontal_angle", request.horizontal_angle)
      .set("vertical_angle", request.vertical_angle)
      .set("zoom", request.zoom)
      .set("additional_prompt", request.prompt);
}

static const GenerationModel flux_2_lora_angles{
    .type = CommonModelType::Flux2LoraAngles,
    .request_name = "Flux2LoraEditImageAngleRequest",
    .fields = {source,
               {"horizontal_angle"},
               {"vertical_angle"},
               {"zoom"},
               maybe_num_images,
               option<image_sizes>("image_size")},
    .first_steps = angle_steps,
    .modes = {{needs::Image, "", flux_2_lora_edit_image_angle, "enqueue_flux_2_lora_edit_image_angle_webhook", Edit}},
    .credits = price_of_fal_model,
    .add_to_input = add_camera,
};
http::Response flux_2_lora_edit_image_angle_handler(Call& call) { return generate(call, flux_2_lora_angles); }

static const GenerationModel qwen_edit_2511_angles{
    .type = CommonModelType::QwenEdit2511Angles,
    .request_name = "QwenEdit2511EditImageAngleRequest",
    .fields = {source,
               {"horizontal_angle"},
               {"vertical_angle"},
               {"zoom"},
               {"prompt", "additional_prompt"},
               maybe_num_images,
               option<image_sizes>("image_size")},
    .first_steps = angle_steps,
    .modes = {{needs::Image, "", qwen_edit_2511_edit_image_angle, "enqueue_qwen_edit_2511_edit_image_angle_webhook",
               Edit}},
    .credits = price_of_fal_model,
    .add_to_input = add_camera,
};
http::Response qwen_edit_2511_edit_image_angle_handler(Call& call) { return generate(call, qwen_edit_2511_angles); }

// ---- Removing the background ----

static constexpr GenerationStep background_steps[] = {find_caller, require_image, check_token_format,
                                                      use_token_else_invalid, look_up_image};
static const GenerationModel background_removal{
    .request_name = "RemoveImageBackgroundRequest",
    .fields = {{"image", "media_file_token"}},
    .first_steps = background_steps,
    .modes = {{needs::Image, "", rembg_remove_background, "remove_background_rembg_webhook"}},
};
http::Response remove_image_background_handler(Call& call) { return generate(call, background_removal); }
