// The Veo models.
#include "api_clients/fal_client/fal_models.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"

using namespace fal_models::per_model_endpoints;
using enum CommonGenerationMode;

static constexpr Choice auto_wide_or_tall[] = {
    {"auto", "auto", CommonAspectRatio::Auto},
    {"sixteen_by_nine", "16:9", CommonAspectRatio::WideSixteenByNine},
    {"nine_by_sixteen", "9:16", CommonAspectRatio::TallNineBySixteen},
};
static constexpr Choice resolutions[] = {{"seven_twenty_p", "720p"}, {"ten_eighty_p", "1080p"}};

// ---- Veo 3.1: from the prompt alone, from a first frame, or from a first and a last one ----

static constexpr Choice four_to_eight_seconds[] = {{"four_seconds", 4}, {"six_seconds", 6}, {"eight_seconds", 8}};
static const std::initializer_list<RequestField> veo_3p1_fields = {
    {"prompt"},
    {"negative_prompt"},
    {"image", "start_frame_image_media_token"},
    {"end_image", "end_frame_image_media_token"},
    option<four_to_eight_seconds>("duration", "six_seconds"),
    option<auto_wide_or_tall>("aspect_ratio", "sixteen_by_nine"),
    option<resolutions>("resolution", "ten_eighty_p"),
    {"generate_audio"},
    {"unused_switch", "enhance_prompt"},
    {"unused_number", "seed"},
    {"unused_switch", "auto_fix"},
};

// Only a frame can determine the aspect ratio.
static constexpr FalMode::Substitute wide_without_frame{"aspect_ratio", "auto", "sixteen_by_nine"};

static const GenerationModel veo_3p1{
    .type = CommonModelType::Veo3p1,
    .request_name = "Veo3p1MultiFunctionVideoGenRequest",
    .fields = veo_3p1_fields,
    .first_steps = generation_steps::multi_function_video,
    .modes = {{needs::Image | needs::EndImage, "image-to-video case (start and end frame)",
               veo_3p1_first_last_frame_to_video, "veo_3p1_first_last_frame_image_to_video_webhook", Keyframe},
              {needs::Image, "image-to-video case (start frame only)", veo_3p1_image_to_video,
               "enqueue_veo_3p1_image_to_video_webhook", Keyframe},
              {needs::Nothing,
               "text-to-video case",
               veo_3p1_text_to_video,
               "enqueue_veo_3p1_text_to_video_webhook",
               Text,
               {wide_without_frame}}},
    .credits = price_of_fal_model,
    .audio_when_absent = true,
};
http::Response veo_3p1_multi_function_video_gen_handler(Call& call) { return generate(call, veo_3p1); }

static const GenerationModel veo_3p1_fast{
    .type = CommonModelType::Veo3p1Fast,
    .request_name = "Veo3p1FastMultiFunctionVideoGenRequest",
    .fields = veo_3p1_fields,
    .first_steps = generation_steps::multi_function_video,
    .modes = {{needs::Image | needs::EndImage, "image-to-video case (start and end frame)",
               veo_3p1_fast_first_last_frame_to_video, "veo_3p1_fast_first_last_frame_image_to_video_webhook",
               Keyframe},
              {needs::Image, "image-to-video case (start frame only)", veo_3p1_fast_image_to_video,
               "enqueue_veo_3p1_fast_image_to_video_webhook", Keyframe},
              {needs::Nothing,
               "text-to-video case",
               veo_3p1_fast_text_to_video,
               "enqueue_veo_3p1_fast_text_to_video_webhook",
               Text,
               {wide_without_frame}}},
    .credits = price_of_fal_model,
    .audio_when_absent = true,
};
http::Response veo_3p1_fast_multi_function_video_gen_handler(Call& call) { return generate(call, veo_3p1_fast); }

// ---- Veo 3: eight seconds from a first frame ----

static constexpr Choice eight_seconds[] = {{"eight_seconds", 8}};
static constexpr Choice wide_tall_or_square[] = {
    {"wide_sixteen_nine", "16:9", CommonAspectRatio::WideSixteenByNine},
    {"tall_nine_sixteen", "9:16", CommonAspectRatio::TallNineBySixteen},
    {"square", "auto", CommonAspectRatio::Square},
};

static const GenerationModel veo_3{
    .type = CommonModelType::Veo3,
    .request_name = "GenerateVeo3ImageToVideoRequest",
    .fields = {{"image", "media_file_token"},
               {"prompt"},
               option<wide_tall_or_square>("aspect_ratio", "wide_sixteen_nine"),
               option<resolutions>("resolution"),
               option<eight_seconds>("duration", "eight_seconds"),
               {"generate_audio"}},
    .first_steps = generation_steps::image_to_video,
    .modes = {{needs::Image, "", veo_3_image_to_video, "enqueue_veo_3_image_to_video_webhook", Keyframe}},
    .credits = price_of_fal_model,
    .audio_when_absent = false,
};
http::Response generate_veo_3_image_to_video_handler(Call& call) { return generate(call, veo_3); }

static const GenerationModel veo_3_fast{
    .type = CommonModelType::Veo3Fast,
    .request_name = "GenerateVeo3FastImageToVideoRequest",
    .fields = {{"image", "media_file_token"},
               {"prompt"},
               option<resolutions>("resolution"),
               option<auto_wide_or_tall>("aspect_ratio", "auto"),
               option<eight_seconds>("duration", "eight_seconds"),
               {"generate_audio"}},
    .first_steps = generation_steps::image_to_video,
    .modes = {{needs::Image, "", veo_3_fast_image_to_video, "enqueue_veo_3_fast_image_to_video_webhook", Keyframe}},
    .credits = price_of_fal_model,
    .audio_when_absent = false,
};
http::Response generate_veo_3_fast_image_to_video_handler(Call& call) { return generate(call, veo_3_fast); }

// ---- Veo 2: from a first frame, which determines the aspect ratio ----

static constexpr Choice five_to_eight_seconds[] = {
    {"five_seconds", 5}, {"six_seconds", 6}, {"seven_seconds", 7}, {"eight_seconds", 8}};
static constexpr Choice unread_aspect_ratios[] = {
    {"auto"}, {"auto_prefer_portrait"}, {"wide_sixteen_nine"}, {"tall_nine_sixteen"}};

static const GenerationModel veo_2{
    .type = CommonModelType::Veo2,
    .request_name = "GenerateVeo2ImageToVideoRequest",
    .fields = {{"image", "media_file_token"},
               {"prompt"},
               option<unread_aspect_ratios>("unused_choice", {}, "aspect_ratio"),
               option<five_to_eight_seconds>("duration", "five_seconds")},
    .first_steps = generation_steps::image_to_video,
    .modes = {{needs::Image, "", veo_2_image_to_video, "enqueue_veo_2_image_to_video_webhook", Keyframe}},
    .credits = price_of_fal_model,
    .add_to_input =
        [](const Generation& generation, FalInput&) {
          if (generation.request.unused_choice)
            generation.log(LogLevel::Warn, "Aspect ratio is not read in Veo 2 image-to-video");
        },
};
http::Response generate_veo_2_image_to_video_handler(Call& call) { return generate(call, veo_2); }
