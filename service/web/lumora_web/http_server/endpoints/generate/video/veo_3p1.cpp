// Veo 3.1 makes a video from the prompt alone, from its first frame, or from its first and last frame.
#include "api_clients/fal_client/fal_models.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"

static constexpr Choice durations[] = {{"four_seconds", 4}, {"six_seconds", 6}, {"eight_seconds", 8}};
static constexpr Choice aspect_ratios[] = {
    {"auto", "auto", CommonAspectRatio::Auto},
    {"sixteen_by_nine", "16:9", CommonAspectRatio::WideSixteenByNine},
    {"nine_by_sixteen", "9:16", CommonAspectRatio::TallNineBySixteen},
};
static constexpr Choice resolutions[] = {{"seven_twenty_p", "720p"}, {"ten_eighty_p", "1080p"}};

static const GenerationModel veo_3p1_fast{
    .type = CommonModelType::Veo3p1Fast,
    .request_name = "Veo3p1FastMultiFunctionVideoGenRequest",
    .fields = {{"uuid_idempotency_token"},
               {"prompt"},
               {"negative_prompt"},
               {"start_frame", "start_frame_image_media_token"},
               {"end_frame", "end_frame_image_media_token"},
               option<durations>("duration", "six_seconds"),
               option<aspect_ratios>("aspect_ratio", "sixteen_by_nine"),
               option<resolutions>("resolution", "ten_eighty_p"),
               {"generate_audio"},
               {"unused_switch", "enhance_prompt"},
               {"unused_number", "seed"},
               {"unused_switch", "auto_fix"}},
    .first_steps = generation_steps::multi_function_video,
    .modes = {{StartFrame | EndFrame, "image-to-video case (start and end frame)",
               fal_models::per_model_endpoints::veo_3p1_fast_first_last_frame_to_video,
               "veo_3p1_fast_first_last_frame_image_to_video_webhook", CommonGenerationMode::Keyframe},
              {StartFrame, "image-to-video case (start frame only)",
               fal_models::per_model_endpoints::veo_3p1_fast_image_to_video,
               "enqueue_veo_3p1_fast_image_to_video_webhook", CommonGenerationMode::Keyframe},
              {NoMedia, "text-to-video case", fal_models::per_model_endpoints::veo_3p1_fast_text_to_video,
               "enqueue_veo_3p1_fast_text_to_video_webhook", CommonGenerationMode::Text}},
    .credits = price_of_fal_model,
    .audio_when_absent = true,
};
http::Response veo_3p1_fast_multi_function_video_gen_handler(Call& call) { return generate(call, veo_3p1_fast); }
