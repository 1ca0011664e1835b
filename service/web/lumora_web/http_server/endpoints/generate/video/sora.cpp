// Sora 2 makes a video from the prompt alone or from a first frame.
#include "api_clients/fal_client/fal_models.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"

using namespace fal_models;
using enum CommonGenerationMode;

static constexpr Choice durations[] = {{"four_seconds", 4}, {"eight_seconds", 8}, {"twelve_seconds", 12}};
static constexpr Choice aspect_ratios[] = {
    {"auto", "auto", CommonAspectRatio::Auto},
    {"nine_by_sixteen", "9:16", CommonAspectRatio::TallNineBySixteen},
    {"sixteen_by_nine", "16:9", CommonAspectRatio::WideSixteenByNine},
};
static constexpr Choice resolutions[] = {{"auto", "auto"}, {"seven_twenty_p", "720p"}};
static constexpr Choice pro_resolutions[] = {{"auto", "auto"}, {"seven_twenty_p", "720p"}, {"ten_eighty_p", "1080p"}};

// "auto" means the aspect ratio of the first frame, so it needs a substitute without one.
static constexpr FalMode::Substitute wide_for_auto{"aspect_ratio", "auto", "sixteen_by_nine"};

static const GenerationModel sora_2{
    .type = CommonModelType::Sora2,
    .request_name = "Sora2MultiFunctionVideoGenRequest",
    .fields = {{"prompt"},
               {"image", "image_media_token"},
               option<resolutions>("resolution", "seven_twenty_p"),
               option<durations>("duration", "eight_seconds"),
               option<aspect_ratios>("aspect_ratio", "sixteen_by_nine")},
    .first_steps = generation_steps::multi_function_video,
    .modes = {{needs::Image, "image-to-video case", sora_2_image_to_video, "enqueue_sora_2_image_to_video_webhook",
               Keyframe},
              {needs::Nothing,
               "text-to-video case",
               sora_2_text_to_video,
               "enqueue_sora_2_text_to_video_webhook",
               Text,
               {wide_for_auto, {"resolution", "auto", "seven_twenty_p"}}}},
    .credits = price_of_fal_model,
};
http::Response sora_2_multi_function_video_gen_handler(Call& call) { return generate(call, sora_2); }

static const GenerationModel sora_2_pro{
    .type = CommonModelType::Sora2Pro,
    .request_name = "Sora2ProMultiFunctionVideoGenRequest",
    .fields = {{"prompt"},
               {"image", "image_media_token"},
               option<pro_resolutions>("resolution", "ten_eighty_p"),
               option<durations>("duration", "eight_seconds"),
               option<aspect_ratios>("aspect_ratio", "sixteen_by_nine")},
    .first_steps = generation_steps::multi_function_video,
    .modes = {{needs::Image, "image-to-video case", sora_2_pro_image_to_video,
               "enqueue_sora_2_pro_image_to_video_webhook", Keyframe},
              {needs::Nothing,
               "text-to-video case",
               sora_2_pro_text_to_video,
               "enqueue_sora_2_pro_text_to_video_webhook",
               Text,
               {wide_for_auto, {"resolution", "auto", "ten_eighty_p"}}}},
    .credits = price_of_fal_model,
};
http::Response sora_2_pro_multi_function_video_gen_handler(Call& call) { return generate(call, sora_2_pro); }
