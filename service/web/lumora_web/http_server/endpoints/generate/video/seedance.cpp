// The Seedance models that run at fal. Their requests are written to the debug log.
#include "api_clients/fal_client/fal_models.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"

using namespace fal_models;
using namespace generation_steps;
using enum CommonGenerationMode;

// `lite_resolutions` picks entries 0 and 1 by position, so inserting or reordering entries here
// changes what the Lite model offers.
static constexpr Choice resolutions[] = {
    {"four_eighty_p", "480p"}, {"seven_twenty_p", "720p"}, {"ten_eighty_p", "1080p"}};

// ---- Seedance 1.5 Pro: from the prompt alone, or from a first frame and perhaps a last one ----

static constexpr Choice four_to_twelve_seconds[] = {
    {"four_seconds", 4}, {"five_seconds", 5}, {"six_seconds", 6},     {"seven_seconds", 7},  {"eight_seconds", 8},
    {"nine_seconds", 9}, {"ten_seconds", 10}, {"eleven_seconds", 11}, {"twelve_seconds", 12}};
// `lite_aspect_ratios` refers to these entries by index. Keep the order, or adjust the indices
// there as well.
static constexpr Choice aspect_ratios[] = {
    {"twenty_one_by_nine", "21:9", CommonAspectRatio::WideTwentyOneByNine},
    {"sixteen_by_nine", "16:9", CommonAspectRatio::WideSixteenByNine},
    {"four_by_three", "4:3", CommonAspectRatio::WideFourByThree},
    {"square", "1:1", CommonAspectRatio::Square},
    {"three_by_four", "3:4", CommonAspectRatio::TallThreeByFour},
    {"nine_by_sixteen", "9:16", CommonAspectRatio::TallNineBySixteen},
    {"auto", "auto", CommonAspectRatio::Auto},
};

// The model's name and field list describe the request's type at run time, so the debug text
// follows the model's own fields and this step works for any model. It only logs and always
// succeeds.
static Result<void, CommonWebError> log_request(Generation& generation) {
  RequestType type(generation.model.request_name, generation.model.fields);
  generation.log(LogLevel::Info, "Request: {}", reflect::debug(type, &generation.request));
  return {};
}
// Logging comes first, so requests that a later step refuses are logged, too. There is no
// require_image here, because this model can also work from the prompt alone.
static constexpr GenerationStep seedance_1p5_steps[] = {log_request,       test_payment_failure,   find_caller,
                                                        require_login,     write_debug_log,        check_token_format,
                                                        look_up_any_frame, use_token_else_repeated};

// "auto" stays available when there is a first frame. In the text mode it is replaced: a request
// with only a prompt and "auto" is sent as "16:9", the same as one that names no ratio.
static const GenerationModel seedance_1p5_pro{
    .type = CommonModelType::Seedance1p5Pro,
    .request_name = "Seedance1p5ProMultiFunctionVideoGenRequest",
    .fields = {{"prompt"},
               {"image", "start_frame_image_media_token"},
               {"end_image", "end_frame_image_media_token"},
               option<resolutions>("resolution", "seven_twenty_p"),
               option<four_to_twelve_seconds>("duration", "five_seconds"),
               option<aspect_ratios>("aspect_ratio", "sixteen_by_nine"),
               {"generate_audio"}},
    .first_steps = seedance_1p5_steps,
    .modes = {{needs::Image, "image-to-video case", seedance_1p5_pro_image_to_video,
               "enqueue_seedance_1p5_pro_image_to_video_webhook", Keyframe},
              {needs::Nothing,
               "text-to-video case",
               seedance_1p5_pro_text_to_video,
               "enqueue_seedance_1p5_pro_text_to_video_webhook",
               Text,
               {{"aspect_ratio", "auto", "sixteen_by_nine"}}}},
    .credits = price_of_fal_model,
    .audio_when_absent = true,
    .display_name = "Seedance 1.5 Pro",
};
http::Response seedance_1p5_pro_multi_function_video_gen_handler(Call& call) {
  return generate(call, seedance_1p5_pro);
}

// ---- Seedance 1.0: from a first frame ----

static constexpr GenerationStep seedance_1p0_steps[] = {
    test_payment_failure,   find_caller,        require_login,          write_debug_log, require_image,
    look_up_first_and_last, check_token_format, use_token_else_invalid, trim_prompt};
// The 1.0 range starts at 3 seconds, one below that of 1.5 Pro, so the two tables can't be shared.
static constexpr Choice three_to_twelve_seconds[] = {
    {"three_seconds", 3}, {"four_seconds", 4}, {"five_seconds", 5}, {"six_seconds", 6},     {"seven_seconds", 7},
    {"eight_seconds", 8}, {"nine_seconds", 9}, {"ten_seconds", 10}, {"eleven_seconds", 11}, {"twelve_seconds", 12}};

// Has neither an end frame nor an aspect ratio among its fields. It still uses the steps shared
// with Lite, whose look-up covers a first and a last frame; here the last one is simply absent.
static const GenerationModel seedance_1p0_pro{
    .type = CommonModelType::Seedance1p0Pro,
    .request_name = "GenerateSeedance10ProImageToVideoRequest",
    .fields = {{"image", "media_file_token"},
               {"prompt"},
               option<resolutions>("resolution", "seven_twenty_p"),
               option<three_to_twelve_seconds>("duration", "five_seconds")},
    .first_steps = seedance_1p0_steps,
    .modes = {{needs::Image, "", seedance_1_pro_image_to_video, "enqueue_seedance_1_pro_image_to_video_webhook",
               Keyframe}},
    .credits = price_of_fal_model,
    .display_name = "Seedance 1.0 Pro",
};
http::Response generate_seedance_1_0_pro_image_to_video_handler(Call& call) { return generate(call, seedance_1p0_pro); }

// Entries 0 and 1 are 480p and 720p, which leaves out 1080p for Lite.
static constexpr Choice lite_resolutions[] = {resolutions[0], resolutions[1]};
static constexpr Choice five_or_ten_seconds[] = {{"five_seconds", 5}, {"ten_seconds", 10}};
// Index 6 is "auto"; the remaining six follow in their original order, from "21:9" to "9:16".
static constexpr Choice lite_aspect_ratios[] = {aspect_ratios[6], aspect_ratios[0], aspect_ratios[1], aspect_ratios[2],
                                                aspect_ratios[3], aspect_ratios[4], aspect_ratios[5]};  // "auto" first

// Resolution and duration have defaults, 720p and 5 seconds, but the aspect ratio has none, so
// leaving it out isn't turned into an explicit choice by the field list. Unlike 1.0 Pro, this
// model accepts an end frame.
static const GenerationModel seedance_1p0_lite{
    .type = CommonModelType::Seedance10Lite,
    .request_name = "GenerateSeedance10LiteImageToVideoRequest",
    .fields = {{"image", "media_file_token"},
               {"end_image", "end_frame_image_media_token"},
               {"prompt"},
               option<lite_resolutions>("resolution", "seven_twenty_p"),
               option<five_or_ten_seconds>("duration", "five_seconds"),
               option<lite_aspect_ratios>("aspect_ratio")},
    .first_steps = seedance_1p0_steps,
    .modes = {{needs::Image, "", seedance_1_lite_image_to_video, "enqueue_seedance_1_lite_image_to_video_webhook",
               Keyframe}},
    .credits = price_of_fal_model,
    .display_name = "Seedance 1.0 Lite",
};
http::Response generate_seedance_1_0_lite_image_to_video_handler(Call& call) {
  return generate(call, seedance_1p0_lite);
}
