// The Kling models.
#include "api_clients/fal_client/fal_models.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"

using namespace fal_models;
using enum CommonGenerationMode;

// Each choice maps the word in the client's request to the value for the provider: "ten_seconds"
// becomes 10.
static constexpr Choice five_or_ten_seconds[] = {{"five_seconds", 5}, {"ten_seconds", 10}};
// The third value is the shared enum's name for the same ratio, so "sixteen_by_nine" stands for
// both "16:9" and WideSixteenByNine. The words are part of the API: renaming one breaks the
// clients that send it.
static constexpr Choice aspect_ratios[] = {
    {"square", "1:1", CommonAspectRatio::Square},
    {"sixteen_by_nine", "16:9", CommonAspectRatio::WideSixteenByNine},
    {"nine_by_sixteen", "9:16", CommonAspectRatio::TallNineBySixteen},
};

// ---- Kling 3.0: from the prompt alone, or from a first frame and perhaps a last one ----

static constexpr Choice three_to_fifteen_seconds[] = {
    {"three_seconds", 3},   {"four_seconds", 4},    {"five_seconds", 5},      {"six_seconds", 6},
    {"seven_seconds", 7},   {"eight_seconds", 8},   {"nine_seconds", 9},      {"ten_seconds", 10},
    {"eleven_seconds", 11}, {"twelve_seconds", 12}, {"thirteen_seconds", 13}, {"fourteen_seconds", 14},
    {"fifteen_seconds", 15}};
// Both 3.0 models use this list. An initializer_list only refers to its elements, and their array
// lives as long as the list object, so this must remain a static. The duration has a default but
// the aspect ratio has none: an absent ratio has to stay recognisable for `square_without_frame`.
static const std::initializer_list<RequestField> kling_3p0_fields = {
    {"prompt"},
    {"negative_prompt"},
    {"image", "image_media_token"},
    {"end_image", "end_image_media_token"},
    option<three_to_fifteen_seconds>("duration", "five_seconds"),
    {"generate_audio"},
    option<aspect_ratios>("aspect_ratio"),
};
// A first frame determines the aspect ratio. Without one, the video is square unless the client chooses otherwise.
static constexpr FalMode::Substitute square_without_frame{"aspect_ratio", "", "square"};

// The mode that needs an image is listed before the one that needs nothing, a condition that any
// request meets. Only the second carries the substitute: a request with just a prompt and no ratio
// becomes "square" and is sent as "1:1", while one with a first frame keeps its ratio unset.
// `audio_when_absent` covers requests that leave out generate_audio.
static const GenerationModel kling_3p0_pro{
    .type = CommonModelType::Kling3p0Pro,
    .request_name = "Kling3p0ProMultiFunctionVideoGenRequest",
    .fields = kling_3p0_fields,
    .first_steps = generation_steps::multi_function_video,
    .modes = {{needs::Image, "image-to-video case", kling_3p0_pro_image_to_video,
               "enqueue_kling_3p0_pro_image_to_video_webhook", Keyframe},
              {needs::Nothing,
               "text-to-video case",
               kling_3p0_pro_text_to_video,
               "enqueue_kling_3p0_pro_text_to_video_webhook",
               Text,
               {square_without_frame}}},
    .credits = price_of_fal_model,
    .audio_when_absent = true,
};
http::Response kling_3p0_pro_multi_function_video_gen_handler(Call& call) { return generate(call, kling_3p0_pro); }

// Differs from the Pro model only in its type, request name, endpoints and webhook function names.
// Fields, steps, substitute and audio default are the same, so a change to the request's handling
// usually belongs in both.
static const GenerationModel kling_3p0_standard{
    .type = CommonModelType::Kling3p0Standard,
    .request_name = "Kling3p0StandardMultiFunctionVideoGenRequest",
    .fields = kling_3p0_fields,
    .first_steps = generation_steps::multi_function_video,
    .modes = {{needs::Image, "image-to-video case", kling_3p0_standard_image_to_video,
               "enqueue_kling_3p0_standard_image_to_video_webhook", Keyframe},
              {needs::Nothing,
               "text-to-video case",
               kling_3p0_standard_text_to_video,
               "enqueue_kling_3p0_standard_text_to_video_webhook",
               Text,
               {square_without_frame}}},
    .credits = price_of_fal_model,
    .audio_when_absent = true,
};
http::Response kling_3p0_standard_multi_function_video_gen_handler(Call& call) {
  return generate(call, kling_3p0_standard);
}

// ---- Kling 2.6 Pro, with sound ----

static const GenerationModel kling_2p6_pro{
    .type = CommonModelType::Kling2p6Pro,
    .request_name = "Kling2p6ProMultiFunctionVideoGenRequest",
    .fields = {{"prompt"},
               {"negative_prompt"},
               {"image", "start_frame_image_media_token"},
               option<five_or_ten_seconds>("duration", "five_seconds"),
               {"generate_audio"},
               option<aspect_ratios>("aspect_ratio", "square")},
    .first_steps = generation_steps::multi_function_video,
    .modes = {{needs::Image, "image-to-video case", kling_2p6_pro_image_to_video,
               "enqueue_kling_v2p6_pro_image_to_video_webhook", Keyframe},
              {needs::Nothing, "text-to-video case", kling_2p6_pro_text_to_video,
               "enqueue_kling_v2p6_pro_text_to_video_webhook", Text}},
    .credits = price_of_fal_model,
};
// The 2.6 model above gives "square" as the field's own default, so it needs no substitute in its
// text mode. It takes no end frame, and unlike the 3.0 models it doesn't set `audio_when_absent`.
http::Response kling_2p6_pro_multi_function_video_gen_handler(Call& call) { return generate(call, kling_2p6_pro); }

// ---- Kling 2.5 Turbo Pro ----

static const GenerationModel kling_2p5_turbo_pro{
    .type = CommonModelType::Kling2p5TurboPro,
    .request_name = "Kling2p5TurboProMultiFunctionVideoGenRequest",
    .fields = {{"prompt"},
               {"negative_prompt"},
               {"image", "start_frame_image_media_token"},
               {"end_image", "end_frame_image_media_token"},
               option<five_or_ten_seconds>("duration", "five_seconds"),
               option<aspect_ratios>("aspect_ratio", "square")},
    .first_steps = generation_steps::multi_function_video,
    .modes = {{needs::Image, "image-to-video case", kling_2p5_turbo_pro_image_to_video,
               "enqueue_kling_v2p5_turbo_pro_image_to_video_webhook", Keyframe},
              {needs::Nothing, "text-to-video case", kling_2p5_turbo_pro_text_to_video,
               "enqueue_kling_v2p5_turbo_pro_text_to_video_webhook", Text}},
    .credits = price_of_fal_model,
};
// Compared with 2.6 Pro, the model above accepts an end frame and has no generate_audio field. It
// also names its frames differently from 3.0: the client sends start_frame_image_media_token, not
// image_media_token.
http::Response kling_2p5_turbo_pro_multi_function_video_gen_handler(Call& call) {
  return generate(call, kling_2p5_turbo_pro);
}

// ---- Kling 1.6 and 2.1: from a first frame ----

static constexpr Choice older_aspect_ratios[] = {
    {"wide_sixteen_nine", "16:9", CommonAspectRatio::WideSixteenByNine},
    {"tall_nine_sixteen", "9:16", CommonAspectRatio::TallNineBySixteen},
    {"square", "1:1", CommonAspectRatio::Square},
};
// Shared by 1.6 Pro and 2.1 Pro. These requests spell the ratios in their own way,
// "wide_sixteen_nine" where the newer ones have "sixteen_by_nine", so the two tables of ratios
// can't be merged without breaking clients. An absent ratio means 16:9 and an absent duration 5
// seconds.
static const std::initializer_list<RequestField> older_pro_fields = {
    {"image", "media_file_token"},
    {"end_image", "end_frame_image_media_token"},
    {"prompt"},
    option<older_aspect_ratios>("aspect_ratio", "wide_sixteen_nine"),
    option<five_or_ten_seconds>("duration", "five_seconds"),
};
// For models that can't work from a prompt alone: require_image comes before the frames are looked
// up. The idempotency token is used only after the look-up and the format check, so a request that
// fails there can be sent again with the same token.
static constexpr GenerationStep frames_to_video[] = {
    generation_steps::test_payment_failure,   generation_steps::find_caller,
    generation_steps::require_login,          generation_steps::require_image,
    generation_steps::look_up_first_and_last, generation_steps::check_token_format,
    generation_steps::use_token_else_invalid, generation_steps::trim_prompt};

// There is a single mode and it needs an image, which `frames_to_video` has already insisted on,
// so no text-to-video entry follows.
static const GenerationModel kling_1p6_pro{
    .type = CommonModelType::Kling16Pro,
    .request_name = "GenerateKling16ProImageToVideoRequest",
    .fields = older_pro_fields,
    .first_steps = frames_to_video,
    .modes = {{needs::Image, "", per_model_endpoints::kling_1p6_pro_image_to_video,
               "enqueue_kling_16_pro_image_to_video_webhook", Keyframe}},
    .credits = price_of_fal_model,
};
http::Response generate_kling_1_6_pro_video_handler(Call& call) { return generate(call, kling_1p6_pro); }

// Same request and steps as 1.6 Pro; changing `older_pro_fields` or `frames_to_video` affects both
// models.
static const GenerationModel kling_2p1_pro{
    .type = CommonModelType::Kling21Pro,
    .request_name = "GenerateKling21ProImageToVideoRequest",
    .fields = older_pro_fields,
    .first_steps = frames_to_video,
    .modes = {{needs::Image, "", kling_2p1_pro_image_to_video, "enqueue_kling_21_pro_image_to_video_webhook",
               Keyframe}},
    .credits = price_of_fal_model,
};
http::Response generate_kling_2_1_pro_video_handler(Call& call) { return generate(call, kling_2p1_pro); }

// Master takes no end frame, so it has its own field list and uses the general image_to_video
// steps instead of `frames_to_video`, which also looks up a last frame. Ratios, durations and
// their defaults match the two Pro models above.
static const GenerationModel kling_2p1_master{
    .type = CommonModelType::Kling21Master,
    .request_name = "GenerateKling21MasterImageToVideoRequest",
    .fields = {{"image", "media_file_token"},
               {"prompt"},
               option<older_aspect_ratios>("aspect_ratio", "wide_sixteen_nine"),
               option<five_or_ten_seconds>("duration", "five_seconds")},
    .first_steps = generation_steps::image_to_video,
    .modes = {{needs::Image, "", kling_2p1_master_image_to_video, "enqueue_kling_21_master_image_to_video_webhook",
               Keyframe}},
    .credits = price_of_fal_model,
};
http::Response generate_kling_2_1_master_video_handler(Call& call) { return generate(call, kling_2p1_master); }
