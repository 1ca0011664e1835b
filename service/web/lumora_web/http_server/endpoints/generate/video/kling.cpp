// The Kling models: videos from a first frame, and where the model can, a last one.
#include "api_clients/fal_client/fal_models.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"

static constexpr Choice durations[] = {{"five_seconds", 5}, {"ten_seconds", 10}};
static constexpr Choice aspect_ratios[] = {
    {"wide_sixteen_nine", "16:9", CommonAspectRatio::WideSixteenByNine},
    {"tall_nine_sixteen", "9:16", CommonAspectRatio::TallNineBySixteen},
    {"square", "1:1", CommonAspectRatio::Square},
};

static const GenerationModel kling_1p6_pro{
    .type = CommonModelType::Kling16Pro,
    .request_name = "GenerateKling16ProImageToVideoRequest",
    .fields = {{"uuid_idempotency_token"},
               {"start_frame", "media_file_token"},
               {"end_frame", "end_frame_image_media_token"},
               {"prompt"},
               option<aspect_ratios>("aspect_ratio", "wide_sixteen_nine"),
               option<durations>("duration", "five_seconds")},
    .first_steps = generation_steps::frames_to_video,
    .modes = {{StartFrame, "", fal_models::per_model_endpoints::kling_1p6_pro_image_to_video,
               "enqueue_kling_16_pro_image_to_video_webhook", CommonGenerationMode::Keyframe}},
    .credits = price_of_fal_model,
};
http::Response generate_kling_1_6_pro_video_handler(Call& call) { return generate(call, kling_1p6_pro); }

static const GenerationModel kling_2p1_pro{
    .type = CommonModelType::Kling21Pro,
    .request_name = "GenerateKling21ProImageToVideoRequest",
    .fields = {{"uuid_idempotency_token"},
               {"start_frame", "media_file_token"},
               {"end_frame", "end_frame_image_media_token"},
               {"prompt"},
               option<aspect_ratios>("aspect_ratio", "wide_sixteen_nine"),
               option<durations>("duration", "five_seconds")},
    .first_steps = generation_steps::frames_to_video,
    .modes = {{StartFrame, "", fal_models::kling_2p1_pro_image_to_video, "enqueue_kling_21_pro_image_to_video_webhook",
               CommonGenerationMode::Keyframe}},
    .credits = price_of_fal_model,
};
http::Response generate_kling_2_1_pro_video_handler(Call& call) { return generate(call, kling_2p1_pro); }

static const GenerationModel kling_2p1_master{
    .type = CommonModelType::Kling21Master,
    .request_name = "GenerateKling21MasterImageToVideoRequest",
    .fields = {{"uuid_idempotency_token"},
               {"start_frame", "media_file_token"},
               {"prompt"},
               option<aspect_ratios>("aspect_ratio", "wide_sixteen_nine"),
               option<durations>("duration", "five_seconds")},
    .first_steps = generation_steps::image_to_video,
    .modes = {{StartFrame, "", fal_models::kling_2p1_master_image_to_video,
               "enqueue_kling_21_master_image_to_video_webhook", CommonGenerationMode::Keyframe}},
    .credits = price_of_fal_model,
};
http::Response generate_kling_2_1_master_video_handler(Call& call) { return generate(call, kling_2p1_master); }
