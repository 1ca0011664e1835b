/*
 * Checks the models from the outside: each case fills a FalInput through set and compares the JSON
 * body or the error message, often with the price in cents. The expected bodies are exact strings,
 * so they also fix the field order, the defaults and which inputs are dropped. Separate tests
 * cover angles, custom image sizes, token prices and text lengths, where a table of values says
 * more than a whole body. No test sends a request.
 */
#include "api_clients/fal_client/fal_models.h"

#include <gmock/gmock.h>

#include "api_clients/fal_client/gpt_image_size.h"

using namespace fal_models;
using Urls = std::vector<std::string>;

// body is the expected JSON or, for an input that must be refused, the expected error message.
// Without cents the price isn't checked.
struct Case {
  FalInput input;
  std::string_view body;
  std::optional<uint64_t> cents = std::nullopt;
};

static void check(std::initializer_list<Case> cases) {
  for (const auto& [input, body, cents] : cases) {
    auto written = input.body();
    // value_or evaluates its argument even when there is a value, so the condition keeps error()
    // from being called on a success.
    EXPECT_EQ(written.value_or(written ? "" : written.error().message()), body) << input.debug();
    if (cents) { EXPECT_EQ(input.cost_in_cents(), cents) << input.debug(); }
  }
}

// Sets a prompt for every model, also for those that don't take one: their expected bodies show
// that it is left out.
static FalInput ask(const FalModel& model) { return FalInput(model).set("prompt", "p"); }

// The bodies follow the key order of the model and not the order of the calls to set. Lists keep
// their own order, as "b", "a" shows, and an empty list is still written. A safety_tolerance of
// "1" is overridden with "6", and a missing prompt is written as an empty string for
// nano_banana_2_text_to_image.
TEST(FalModels, WriteImageInputs) {
  // Setting an empty optional must work like not setting the field at all: aspect_ratio is missing
  // from the expected body.
  const std::optional<std::string> absent;
  check({
      {ask(flux_1_schnell_edit_image).set("image_url", "u"),
       R"({"image_url":"u","num_images":1,"enable_safety_checker":false,"output_format":"png"})"},
      {ask(flux_pro_11_ultra_text_to_image).set("aspect_ratio", "9:21").set("num_images", 3),
       R"({"prompt":"p","aspect_ratio":"9:21","num_images":3,"raw":true,"enable_safety_checker":false,)"
       R"("safety_tolerance":"5","output_format":"png"})",
       18},
      {ask(gemini_25_flash_edit).set("image_urls", Urls{"b", "a"}).set("num_images", 3),
       R"({"prompt":"p","image_urls":["b","a"],"num_images":3,"output_format":"png"})"},
      {ask(nano_banana_2_edit_image)
           .set("image_urls", Urls{})
           .set("resolution", "4K")
           .set("num_images", 2)
           .set("safety_tolerance", "1")
           .set("aspect_ratio", absent),
       R"({"prompt":"p","image_urls":[],"resolution":"4K","num_images":2,"output_format":"png","safety_tolerance":"6"})",
       60},
      {FalInput(nano_banana_2_text_to_image).set("resolution", "0.5K"),
       R"({"prompt":"","resolution":"0.5K","num_images":1,"safety_tolerance":"6","output_format":"png"})", 8},
      {ask(seedream_4_text_to_image).set("image_size", "auto_4K"),
       R"({"prompt":"p","image_size":"auto_4K","enhance_prompt_mode":"standard","enable_safety_checker":false})", 3},
      {ask(qwen_edit_2511_edit_image_angle)
           .set("image_urls", Urls{"u"})
           .set("horizontal_angle", 45.0)
           .set("zoom", 0.5)
           .set("num_inference_steps", 28),
       R"({"image_urls":["u"],"horizontal_angle":45.0,"zoom":0.5,"num_inference_steps":28,)"
       R"("enable_safety_checker":false,"output_format":"png"})",
       4},
  });
}

TEST(FalModels, TurnHorizontalAnglesIntoTheirRange) {
  // 360 is within the range and stays as it is, so this isn't a plain remainder: 720 becomes 0 but
  // 360 doesn't. Negative angles wrap upwards, -90 to 270, and fractions survive, 450.5 to 90.5.
  const std::pair<double, std::string_view> angles[] = {
      {0, "0.0"}, {360, "360.0"}, {-90, "270.0"}, {450.5, "90.5"}, {720, "0.0"}};
  // Both models take the angle, so each value is tried on both.
  for (const auto& [angle, sent] : angles)
    for (const FalModel* model : {&flux_2_lora_edit_image_angle, &qwen_edit_2511_edit_image_angle}) {
      auto body = FalInput(*model).set("image_urls", Urls{}).set("horizontal_angle", angle).body();
      // The comma in the pattern ends the number, so that "90.5" can't match the beginning of a
      // longer one. It relies on another field following the angle.
      EXPECT_THAT(body.value(), testing::HasSubstr(fmt::format(R"("horizontal_angle":{},)", sent)));
    }
}

// Covers how resolution and image_size interact. With 2K alone a size is computed, 2048 x 2048 for
// one model and 2048 x 1536 for another, while an explicit image_size of "auto" wins over the
// resolution. One edit model sends no size even for 4K. output_compression is dropped for the
// default png but sent with webp, and mask_url becomes mask_image_url for one of the models.
TEST(FalModels, WriteGptImageInputs) {
  // Takes the input by value, so it can finish a chain of set calls that was started elsewhere.
  // The caller's key has to appear in the body along with the rest.
  auto with_own_key = [](FalInput input) { return input.set("image_size", "auto").set("openai_api_key", "sk"); };
  auto edit = [](const FalModel& model) { return ask(model).set("image_urls", Urls{"u"}); };
  check({
      {ask(gpt_image_1_text_to_image), R"({"prompt":"p","num_images":1,"output_format":"png"})"},
      {with_own_key(edit(gpt_image_1_byok_edit_image).set("quality", "auto").set("num_images", 3)),
       R"({"prompt":"p","image_urls":["u"],"image_size":"auto","num_images":3,"quality":"auto","openai_api_key":"sk"})",
       51},
      {ask(gpt_image_1p5_text_to_image).set("num_images", 4).set("quality", "high").set("image_size", "1536x1024"),
       R"({"prompt":"p","image_size":"1536x1024","quality":"high","num_images":4,"output_format":"png"})", 80},
      {ask(gpt_image_1p5_text_to_image).set("quality", "low").set("image_size", "1024x1536"),
       R"({"prompt":"p","image_size":"1024x1536","quality":"low","num_images":1,"output_format":"png"})", 1},
      {edit(gpt_image_1p5_edit_image).set("mask_url", "m").set("output_format", "webp"),
       R"({"prompt":"p","image_urls":["u"],"mask_image_url":"m","num_images":1,"output_format":"webp"})", 3},
      {ask(gpt_image_2_text_to_image).set("resolution", "2K"),
       R"({"prompt":"p","image_size":{"width":2048,"height":2048},"num_images":1,"output_format":"png"})"},
      {edit(gpt_image_2_edit_image).set("resolution", "2K").set("image_size", "auto").set("mask_url", "m"),
       R"({"prompt":"p","image_urls":["u"],"mask_url":"m","image_size":"auto","num_images":1,"output_format":"png"})"},
      {ask(gpt_image_2p5_flare_text_to_image).set("output_compression", 50),
       R"({"prompt":"p","num_images":1,"output_format":"png"})", 4},
      {ask(gpt_image_2p5_flare_text_to_image)
           .set("resolution", "2K")
           .set("output_compression", 50)
           .set("output_format", "webp"),
       R"({"prompt":"p","image_size":{"width":2048,"height":1536},"num_images":1,"output_format":"webp",)"
       R"("output_compression":50})"},
      {ask(gpt_image_2p5_sunburst_text_to_image).set("image_size", "square").set("quality", "high"),
       R"({"prompt":"p","image_size":"square","quality":"high","num_images":1,"output_format":"png"})", 6},
      {edit(gpt_image_2p5_sunburst_edit_image),
       R"({"prompt":"p","image_urls":["u"],"num_images":1,"output_format":"png"})", 11},
      {edit(gpt_image_2p5_sunburst_edit_image).set("resolution", "4K"),
       R"({"prompt":"p","image_urls":["u"],"num_images":1,"output_format":"png"})", 11},
  });
}

TEST(FalModels, MeasureCustomImageSizes) {
  struct Row {
    std::string_view size;
    // One size for each entry of resolutions below, in the same order.
    CustomImageSize by_resolution[4];
  };
  // Every side here is a multiple of 16, so ratios are sometimes approximate: 608 x 1088 stands
  // for 9:16, where 612 would be exact. No size has more than 8,294,400 pixels, which is 3840 x
  // 2160 and also 2880 x 2880. That is why the square doesn't grow from 3K to 4K, and why 4:3 ends
  // at 3312 x 2480. Landscape rows mirror the portrait ones.
  const Row rows[] = {
      {"square_hd", {{1024, 1024}, {2048, 2048}, {2880, 2880}, {2880, 2880}}},
      {"portrait_4_3", {{768, 1024}, {1536, 2048}, {2304, 3072}, {2480, 3312}}},
      {"portrait_16_9", {{608, 1088}, {1152, 2048}, {1728, 3072}, {2160, 3840}}},
      {"landscape_4_3", {{1024, 768}, {2048, 1536}, {3072, 2304}, {3312, 2480}}},
      {"landscape_16_9", {{1088, 608}, {2048, 1152}, {3072, 1728}, {3840, 2160}}},
  };
  // The position in this array selects the column of by_resolution, so the two must be reordered
  // together.
  const std::string_view resolutions[] = {"1K", "2K", "3K", "4K"};
  for (const auto& [size, by_resolution] : rows)
    for (size_t i = 0; i < 4; ++i)
      EXPECT_EQ(debug(compute_custom_image_size(size, resolutions[i])), debug(by_resolution[i])) << size;
}

// Many prices here rest on defaults. Without a duration veo_2_image_to_video costs 5 seconds, 250
// cents, and "auto" for Flux also counts as 5 seconds, 85 cents. Others check rounding up: 3
// seconds of Vidu turbo are 23.1 cents and cost 24. A number given as duration is written as "8s",
// "10" or 8, depending on the model.
TEST(FalModels, WriteVideoInputs) {
  // The same image_url is expected back under different names, such as start_image_url or
  // first_frame_url.
  auto image = [](const FalModel& model) { return ask(model).set("image_url", "u"); };
  // Also sets an end image for a model that has no key for it, to show that the body leaves it
  // out.
  auto frames = [&](const FalModel& model) { return image(model).set("end_image_url", "e"); };
  check({
      {ask(veo_3p1_text_to_video)
           .set("aspect_ratio", "9:16")
           .set("duration", 8)
           .set("resolution", "4k")
           .set("negative_prompt", "n")
           .set("generate_audio", false)
           .set("seed", -7)
           .set("auto_fix", true)
           .set("safety_tolerance", "6"),
       R"({"prompt":"p","aspect_ratio":"9:16","duration":"8s","negative_prompt":"n","resolution":"4k",)"
       R"("generate_audio":false,"seed":-7,"auto_fix":true,"safety_tolerance":"6"})",
       320},
      {frames(veo_2_image_to_video).set("negative_prompt", "n"), R"({"prompt":"p","image_url":"u"})", 250},
      {frames(per_model_endpoints::veo_3p1_fast_first_last_frame_to_video)
           .set("duration", "6s")
           .set("generate_audio", true),
       R"({"prompt":"p","first_frame_url":"u","last_frame_url":"e","generate_audio":true,"duration":"6s"})", 90},
      {ask(per_model_endpoints::veo_3p1_text_to_video).set("resolution", "720p"),
       R"({"prompt":"p","enhance_prompt":true,"auto_fix":true,"resolution":"720p"})"},
      {frames(kling_1p6_pro_image_to_video).set("duration", 10),
       R"({"prompt":"p","image_url":"u","tail_image_url":"e","duration":"10"})", 95},
      {frames(kling_2p1_pro_image_to_video).set("aspect_ratio", "1:1"),
       R"({"image_url":"u","prompt":"p","tail_image_url":"e","aspect_ratio":"1:1"})", 45},
      {frames(kling_2p6_pro_image_to_video).set("voice_ids", Urls{"v"}),
       R"({"prompt":"p","start_image_url":"u","end_image_url":"e","voice_ids":["v"]})", 84},
      {frames(kling_3p0_standard_image_to_video).set("duration", 5),
       R"({"prompt":"p","start_image_url":"u","end_image_url":"e","duration":"5"})", 126},
      {ask(kling_3p0_pro_text_to_video).set("duration", 3).set("generate_audio", true),
       R"({"prompt":"p","generate_audio":true,"duration":"3"})", 101},
      {image(seedance_1_lite_image_to_video).set("duration", 5).set("resolution", "720p").set("seed", 3),
       R"({"image_url":"u","prompt":"p","duration":"5","resolution":"720p","seed":-1,"enable_safety_checker":false})",
       18},
      {ask(seedance_1p5_pro_text_to_video), R"({"prompt":"p","enable_safety_checker":false,"generate_audio":true})",
       26},
      {ask(sora_2_pro_text_to_video).set("duration", 8).set("resolution", "720p"),
       R"({"prompt":"p","resolution":"720p","duration":8,"delete_video":false})", 240},
      {image(sora_2_pro_image_to_video).set("resolution", "auto"),
       R"({"prompt":"p","image_url":"u","resolution":"auto","delete_video":false})", 120},
      {ask(minimax_h3_reference_to_video)
           .set("image_urls", Urls(7))
           .set("video_urls", Urls{"v"})
           .set("resolution", "2K"),
       R"({"prompt":"p","reference_image_urls":["","","","","","",""],"reference_video_urls":["v"],"resolution":"2K"})",
       146},
      {ask(vidu_q3_turbo_text_to_video).set("duration", 3).set("generate_audio", false),
       R"({"prompt":"p","duration":3,"audio":false})", 24},
      {ask(flux_3_text_to_video).set("duration", "auto"), R"({"prompt":"p","duration":"auto","safety_tolerance":4})",
       85},
      {frames(flux_3_first_last_frame_to_video).set("duration", 20).set("resolution", "1080p"),
       R"({"prompt":"p","start_image_url":"u","end_image_url":"e","duration":20,"resolution":"1080p","safety_tolerance":4})",
       580},
  });
}

// Expected prices come from the token formula except for three fixed ones: 720p for 5 seconds with
// seedance_1p5_pro (26 or 13), 1080p for 5 seconds with seedance_1_pro (62), and 720p for 5
// seconds with the lite model, which WriteVideoInputs checks.
TEST(FalModels, PriceSeedanceByTokensWithItsExceptions) {
  struct Row {
    // A reference, so a row points to the model itself and doesn't copy it.
    const FalModel& model;
    std::string_view resolution;
    int seconds;
    // Equal in the rows of the version 1 models, whose price ignores generate_audio.
    uint64_t with_sound, silent;
  };
  // The formula rounds up even small fractions: 480p for 4 seconds is 36,000 tokens, 8.64 cents
  // with sound and 4.32 without, so 9 and 5. Just beside the fixed prices it applies again: 6
  // seconds at 720p are 38.88 cents, hence 39.
  const Row rows[] = {
      {seedance_1p5_pro_text_to_video, "480p", 4, 9, 5},     {seedance_1p5_pro_text_to_video, "720p", 4, 26, 13},
      {seedance_1p5_pro_text_to_video, "720p", 5, 26, 13},   {seedance_1p5_pro_image_to_video, "720p", 6, 39, 20},
      {seedance_1p5_pro_image_to_video, "1080p", 5, 73, 37}, {seedance_1p5_pro_text_to_video, "1080p", 12, 175, 88},
      {seedance_1_pro_image_to_video, "480p", 3, 7, 7},      {seedance_1_pro_image_to_video, "720p", 5, 34, 34},
      {seedance_1_pro_image_to_video, "1080p", 5, 62, 62},   {seedance_1_pro_image_to_video, "1080p", 12, 183, 183},
      {seedance_1_lite_image_to_video, "480p", 10, 17, 17},  {seedance_1_lite_image_to_video, "720p", 10, 49, 49},
  };
  for (const auto& [model, resolution, seconds, with_sound, silent] : rows) {
    auto input = ask(model).set("resolution", resolution).set("duration", seconds);
    // generate_audio isn't set yet, so this also checks that an unset value is priced as sound.
    EXPECT_EQ(input.cost_in_cents(), with_sound) << input.debug();
    // Only the sound changes between the two prices; model, resolution and duration stay the same.
    EXPECT_EQ(input.set("generate_audio", false).cost_in_cents(), silent) << input.debug();
  }
}

// Checks renamed fields, such as image_url sent as input_image_url and ta_pose as TAPose, and that
// an explicit false is written instead of being dropped. The last Tripo case combines switched-off
// texture with detailed geometry and quad, so its 45 cents depend on several options at once.
TEST(FalModels, WriteMeshSplatAndAudioInputs) {
  // Written as a JSON object with these member names in this order, so renaming a member changes
  // the expected body.
  struct Box {
    uint32_t width, height, length;
  };
  // Unlike ask it sets no prompt, so the one case that needs a prompt adds it itself.
  auto image = [](const FalModel& model) { return FalInput(model).set("image_url", "u"); };
  check({
      {image(hunyuan3d_2p1_image_to_mesh).set("textured_mesh", true).set("seed", 1),
       R"({"input_image_url":"u","textured_mesh":true,"seed":1})", 90},
      {image(hunyuan3d_3_image_to_mesh)
           .set("back_image_url", "b")
           .set("face_count", 5000)
           .set("generate_type", "LowPoly")
           .set("enable_pbr", true),
       R"({"input_image_url":"u","back_image_url":"b","face_count":5000,"generate_type":"LowPoly","enable_pbr":true})",
       90},
      {image(per_model_endpoints::hunyuan3d_3_sketch_to_mesh).set("prompt", "p").set("polygon_type", "triangle"),
       R"({"prompt":"p","input_image_url":"u","polygon_type":"triangle"})"},
      {FalInput(hunyuan3d_3p1_part).set("input_file_url", "f"), R"({"input_file_url":"f"})", 45},
      {FalInput(rodin_2p5_fast_image_to_mesh)
           .set("image_urls", Urls{"u"})
           .set("quality_mesh_option", "4K Quad")
           .set("ta_pose", false)
           .set("bbox_condition", Box{}),
       R"({"image_urls":["u"],"quality_mesh_option":"4K Quad","TAPose":false,)"
       R"("bbox_condition":{"width":0,"height":0,"length":0}})",
       10},
      {ask(tripo3d_h3p1_text_to_mesh).set("pbr", false), R"({"prompt":"p","pbr":false})", 20},
      {image(tripo3d_h3p1_image_to_mesh)
           .set("texture", false)
           .set("pbr", false)
           .set("texture_quality", "detailed")
           .set("geometry_quality", "detailed")
           .set("quad", true),
       R"({"image_url":"u","texture":false,"pbr":false,"texture_quality":"detailed","geometry_quality":"detailed","quad":true})",
       45},
      {ask(seed_audio_1p0).set("voice", "my-voice").set("sample_rate", 44100).set("pitch", -12).set("speed", 0.7),
       R"({"prompt":"p","voice":"my-voice","sample_rate":44100,"speed":0.7,"pitch":-12})", 19},
  });
}

// A value outside the list is an error and isn't replaced or dropped. The message names the
// endpoint, the value and the field, with quotes around texts but not around numbers. A seed of
// "7" is refused because it is text where a number is needed. The last case has a valid image and
// prompt but lacks the required ratio.
TEST(FalModels, RejectValuesThatTheyDoNotOffer) {
  check({
      {ask(veo_3p1_extend_video).set("video_url", "v").set("resolution", "4k"),
       R"(fal-ai/veo3.1/extend-video doesn't take "4k" as resolution)"},
      {ask(gemini_25_flash_text_to_image).set("aspect_ratio", "auto"),
       R"(fal-ai/gemini-25-flash-image doesn't take "auto" as aspect_ratio)"},
      {ask(gpt_image_1_text_to_image).set("num_images", 5),
       "fal-ai/gpt-image-1/text-to-image doesn't take 5 as num_images"},
      {ask(veo_3p1_text_to_video).set("seed", "7"), R"(fal-ai/veo3.1 doesn't take "7" as seed)"},
      {ask(kling_2p1_master_image_to_video).set("image_url", "u"),
       "fal-ai/kling-video/v2.1/master/image-to-video needs aspect_ratio"},
  });
}

// Lengths are counted in characters and not in bytes: 2500 two-byte letters take 5000 bytes and
// still pass a limit of 2500. Spaces around the text don't count towards the minimum, not even
// U+2003, so five blank characters are too short for a minimum of 3. An empty prompt passes where
// there is only a maximum, and a model without a limit accepts 60,000 letters.
TEST(FalModels, RejectTextsOfTheWrongLength) {
  auto letters = [](size_t count) {
    std::string text;
    while (count--) text += "é";  // two bytes
    return text;
  };
  // An empty last element means that the text must be accepted.
  const std::tuple<const FalModel&, std::string_view, std::string, std::string_view> cases[] = {
      {kling_3p0_pro_text_to_video, "prompt", letters(2500), ""},
      {kling_3p0_pro_text_to_video, "prompt", "", ""},
      {kling_3p0_pro_text_to_video, "prompt", letters(2501),
       "The prompt is too long: this model accepts at most 2500 characters (got 2501)."},
      {kling_3p0_pro_text_to_video, "negative_prompt", letters(2501),
       "The negative prompt is too long: this model accepts at most 2500 characters (got 2501)."},
      {nano_banana_2_edit_image, "prompt", letters(3), ""},
      {nano_banana_2_edit_image, "prompt", letters(2),
       "The prompt is too short: this model needs at least 3 character(s)."},
      {nano_banana_2_edit_image, "prompt", " \t\n\u2003 ",
       "The prompt is too short: this model needs at least 3 character(s)."},
      {flux_3_text_to_video, "prompt", letters(60'000), ""},
  };
  for (const auto& [model, field, text, error] : cases) {
    // Lengths have their own check, so these inputs can leave out the other fields that a body may
    // require.
    auto checked = FalInput(model).set(field, text).check_lengths();
    // Prints only the first 20 bytes, as some of these texts have thousands of letters.
    EXPECT_EQ(checked ? "" : checked.error().message(), error) << model.endpoint_id << " " << text.substr(0, 20);
  }
  // A prompt that was never set fails the minimum of one character just as an empty one would.
  EXPECT_FALSE(FalInput(sora_2_text_to_video).check_lengths());  // without a prompt
}
