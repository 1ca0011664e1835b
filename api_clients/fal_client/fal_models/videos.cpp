/*
 * Describes video models as data: each definition joins an endpoint id, an ordered list of keys
 * and a price function. The keys decide which inputs reach the request body, under which name, in
 * which order and with which allowed values; an input without a key is left out rather than
 * rejected. The price functions read the same input separately, so the length or resolution they
 * assume for an unset field has to match what the endpoint does when that field is omitted. Most
 * rates go through per_second in tenths of a cent, while the other functions return whole cents.
 */
#include <cmath>

#include "api_clients/fal_client/fal_keys.h"
#include "api_clients/fal_client/fal_models.h"
#include "api_clients/fal_client/fal_prices.h"

namespace fal_models {

using namespace fal_keys;

// Each sent_as key reads the caller's usual field but writes another name, so callers set
// image_url and end_image_url whatever the endpoint calls them. With image_url "u",
// first_frame_url sends "first_frame_url":"u". Wrapping a key in required turns a missing value
// into an error instead of an omitted field.
static constexpr FalKey first_frame_url = sent_as("first_frame_url", image_url),
                        last_frame_url = required(sent_as("last_frame_url", end_image_url)),
                        start_image_url = sent_as("start_image_url", image_url),
                        tail_image_url = sent_as("tail_image_url", end_image_url),
                        video_url = required(text("video_url")),
                        reference_image_urls = sent_as("reference_image_urls", image_urls);

// Veo

static constexpr FalKey wide_or_tall = word("aspect_ratio", "16:9|9:16"),
                        wide_tall_or_auto = word("aspect_ratio", "auto|16:9|9:16"),
                        four_to_eight = word("duration", "4s|6s|8s"), five_to_eight = word("duration", "5s|6s|7s|8s"),
                        only_seven = word("duration", "7s"), only_eight = word("duration", "8s"),
                        only_720p = word("resolution", "720p"), to_1080p = word("resolution", "720p|1080p"),
                        to_4k = word("resolution", "720p|1080p|4k"), auto_fix = flag("auto_fix"),
                        tolerance = word("safety_tolerance", "1|2|3|4|5|6"), veo_prompt = at_most(20'000, prompt);

// The second argument is the length charged when no duration is set, and the rates are tenths of a
// cent per second: 5 * 500 = 2500 tenths, or 250 cents. A single rate holds with or without sound.
static uint64_t veo_2_price(const FalInput& input) { return per_second(input, 5, {500}); }
// The first rate is for video with sound, the second for generate_audio false. An unset
// generate_audio counts as sound.
static uint64_t veo_3_price(const FalInput& input) { return per_second(input, 8, {400, 200}); }
static uint64_t veo_3_fast_price(const FalInput& input) { return per_second(input, 8, {150, 100}); }
// Only 4k has its own pair of rates, so 720p, 1080p and an unset resolution cost the same. Eight
// silent seconds at 4k cost 8 * 400 tenths = 320 cents.
static uint64_t veo_3p1_price(const FalInput& input) {
  return per_second(input, 8, is(input, "resolution", "4k") ? SecondRate{600, 400} : SecondRate{400, 200});
}
static uint64_t veo_3p1_fast_price(const FalInput& input) {
  return per_second(input, 8, is(input, "resolution", "4k") ? SecondRate{350, 300} : SecondRate{150, 100});
}
// Here the step comes at 1080p. An unset resolution falls into the cheaper pair, which is right
// only while 720p is the default of the endpoint.
static uint64_t veo_3p1_lite_price(const FalInput& input) {
  return per_second(input, 8, is(input, "resolution", "1080p") ? SecondRate{80, 50} : SecondRate{50, 30});
}
// Extensions are always 7 seconds long, matching only_seven in veo_extension, so the assumed
// length is 7 rather than 8. There is no 4k case because that key list offers 720p alone.
static uint64_t veo_3p1_extension_price(const FalInput& input) { return per_second(input, 7, {400, 200}); }
static uint64_t veo_3p1_fast_extension_price(const FalInput& input) { return per_second(input, 7, {150, 100}); }

// This list has its own ratios because it also offers 1:1, which wide_or_tall lacks. The prompt
// needs at least one character.
const FalModel veo_2_text_to_video{"fal-ai/veo2",
                                   {at_least(1, prompt), word("aspect_ratio", "9:16|16:9|1:1"), five_to_eight,
                                    negative_prompt, flag("enhance_prompt"), seed, auto_fix},
                                   veo_2_price};
// Other fields that a caller may set, such as negative_prompt or end_image_url, have no key here
// and therefore don't appear in the body.
const FalModel veo_2_image_to_video{"fal-ai/veo2/image-to-video", {prompt, image_url, five_to_eight}, veo_2_price};

// The order of the keys is the order of the fields in the JSON, whatever the order in which the
// caller set them. This list and the next differ only in whether 4k is offered.
static constexpr Keys veo_text = {veo_prompt,     wide_or_tall, four_to_eight, negative_prompt, to_1080p,
                                  generate_audio, seed,         auto_fix,      tolerance};
static constexpr Keys veo_text_4k = {veo_prompt,     wide_or_tall, four_to_eight, negative_prompt, to_4k,
                                     generate_audio, seed,         auto_fix,      tolerance};
// With an input image the ratio may also be "auto", which the text lists refuse. The length can be
// given as 8 or "8s"; both are sent as "8s".
static constexpr Keys veo_image = {veo_prompt, image_url,      wide_tall_or_auto, four_to_eight,
                                   to_1080p,   generate_audio, negative_prompt,   seed,
                                   auto_fix,   tolerance};
static constexpr Keys veo_image_4k = {veo_prompt, image_url,      wide_tall_or_auto, four_to_eight,
                                      to_4k,      generate_audio, negative_prompt,   seed,
                                      auto_fix,   tolerance};
// Unlike veo_frames_4k, this list accepts only 8 seconds and stops at 1080p. Both frames are taken
// from image_url and end_image_url, and the last one is required.
static constexpr Keys veo_lite_frames = {veo_prompt, first_frame_url, last_frame_url, wide_tall_or_auto,
                                         only_eight, to_1080p,        generate_audio, negative_prompt,
                                         seed,       auto_fix,        tolerance};
static constexpr Keys veo_frames_4k = {veo_prompt,    first_frame_url, last_frame_url, wide_tall_or_auto,
                                       four_to_eight, to_4k,           generate_audio, negative_prompt,
                                       seed,          auto_fix,        tolerance};
// Takes a list of images instead of one, and has no key for negative_prompt or seed, so those two
// are not sent.
static constexpr Keys veo_reference = {veo_prompt, image_urls,     wide_or_tall, only_eight,
                                       to_4k,      generate_audio, auto_fix,     tolerance};
// The length and the resolution each have one permitted value: 4k is rejected with an error, not
// lowered to 720p.
static constexpr Keys veo_extension = {veo_prompt,      video_url, wide_tall_or_auto, only_seven,
                                       negative_prompt, only_720p, generate_audio,    seed,
                                       auto_fix,        tolerance};

// A const object at namespace scope is visible to this file alone unless it was declared extern
// before, so a model that other files use must also be declared in the included header.
const FalModel veo_3_text_to_video{"fal-ai/veo3", veo_text, veo_3_price};
const FalModel veo_3_image_to_video{"fal-ai/veo3/image-to-video", veo_image, veo_3_price};
const FalModel veo_3_fast_text_to_video{"fal-ai/veo3/fast", veo_text, veo_3_fast_price};
const FalModel veo_3_fast_image_to_video{"fal-ai/veo3/fast/image-to-video", veo_image, veo_3_fast_price};

const FalModel veo_3p1_text_to_video{"fal-ai/veo3.1", veo_text_4k, veo_3p1_price};
const FalModel veo_3p1_image_to_video{"fal-ai/veo3.1/image-to-video", veo_image_4k, veo_3p1_price};
const FalModel veo_3p1_first_last_frame_to_video{"fal-ai/veo3.1/first-last-frame-to-video", veo_frames_4k,
                                                 veo_3p1_price};
// Shares veo_3p1_price with the text and image models: leaving out the duration is priced as 8
// seconds, the only length that veo_reference accepts.
const FalModel veo_3p1_reference_to_video{"fal-ai/veo3.1/reference-to-video", veo_reference, veo_3p1_price};
const FalModel veo_3p1_extend_video{"fal-ai/veo3.1/extend-video", veo_extension, veo_3p1_extension_price};

const FalModel veo_3p1_fast_text_to_video{"fal-ai/veo3.1/fast", veo_text_4k, veo_3p1_fast_price};
const FalModel veo_3p1_fast_image_to_video{"fal-ai/veo3.1/fast/image-to-video", veo_image_4k, veo_3p1_fast_price};
const FalModel veo_3p1_fast_first_last_frame_to_video{"fal-ai/veo3.1/fast/first-last-frame-to-video", veo_frames_4k,
                                                      veo_3p1_fast_price};
const FalModel veo_3p1_fast_reference_to_video{"fal-ai/veo3.1/fast/reference-to-video", veo_reference,
                                               veo_3p1_fast_price};
const FalModel veo_3p1_fast_extend_video{"fal-ai/veo3.1/fast/extend-video", veo_extension,
                                         veo_3p1_fast_extension_price};

// The lite models take the lists that end at 1080p, in step with veo_3p1_lite_price, which has no
// 4k rate.
const FalModel veo_3p1_lite_text_to_video{"fal-ai/veo3.1/lite", veo_text, veo_3p1_lite_price};
const FalModel veo_3p1_lite_image_to_video{"fal-ai/veo3.1/lite/image-to-video", veo_image, veo_3p1_lite_price};
const FalModel veo_3p1_lite_first_last_frame_to_video{"fal-ai/veo3.1/lite/first-last-frame-to-video", veo_lite_frames,
                                                      veo_3p1_lite_price};

// Kling

static constexpr FalKey kling_ratio = word("aspect_ratio", "1:1|16:9|9:16"), five_or_ten = word("duration", "5|10"),
                        three_to_fifteen = word("duration", "3|4|5|6|7|8|9|10|11|12|13|14|15"),
                        cfg_scale = number("cfg_scale"), shot_type = word("shot_type", "customize|intelligent"),
                        kling_prompt = at_most(2500, prompt), kling_negative_prompt = at_most(2500, negative_prompt);

// Prices models that sell two fixed lengths. The arguments are whole cents for the entire video,
// not rates per second, and anything but "10", including an unset duration, costs Five. Being
// template arguments, they give each pair its own plain function to store in a model.
template <uint64_t Five, uint64_t Ten>
static uint64_t five_or_ten_seconds(const FalInput& input) {
  return is(input, "duration", "10") ? Ten : Five;
}
// Custom voices raise only the rate with sound: silent video costs 70 tenths a second either way.
// Five seconds with voice_ids cost 5 * 168 = 840 tenths, or 84 cents.
static uint64_t kling_2p6_pro_price(const FalInput& input) {
  bool has_own_voices = input.get("voice_ids").has_value();
  // The u suffixes matter: a choice made at run time between int literals would be a narrowing
  // conversion inside the braces, which doesn't compile.
  return per_second(input, 5, {has_own_voices ? 168u : 140u, 70});
}
// Three seconds with sound come to 3 * 336 = 1008 tenths, and the started cent is charged in full:
// 101.
static uint64_t kling_3p0_pro_price(const FalInput& input) { return per_second(input, 5, {336, 224}); }
static uint64_t kling_3p0_standard_price(const FalInput& input) { return per_second(input, 5, {252, 168}); }

const FalModel kling_1p6_pro_text_to_video{"fal-ai/kling-video/v1.6/pro/text-to-video",
                                           {kling_prompt, kling_ratio, five_or_ten, kling_negative_prompt, cfg_scale},
                                           five_or_ten_seconds<49, 98>};
// The two prices are given separately because the longer one isn't double the shorter: 95, not 96.
const FalModel kling_1p6_pro_image_to_video{
    "fal-ai/kling-video/v1.6/pro/image-to-video",
    {kling_prompt, image_url, tail_image_url, kling_ratio, five_or_ten, kling_negative_prompt, cfg_scale},
    five_or_ten_seconds<48, 95>};
// The list of images goes out as input_image_urls. There is no cfg_scale key, unlike in the other
// two 1.6 models above.
const FalModel kling_1p6_pro_elements_to_video{
    "fal-ai/kling-video/v1.6/pro/elements",
    {kling_prompt, sent_as("input_image_urls", image_urls), kling_ratio, five_or_ten, kling_negative_prompt},
    five_or_ten_seconds<49, 98>};
// The ratio is required here, so a request without aspect_ratio fails with an error before there
// is a body. A missing duration is still fine and costs the 5-second price.
const FalModel kling_2p1_pro_image_to_video{
    "fal-ai/kling-video/v2.1/pro/image-to-video",
    {image_url, kling_prompt, tail_image_url, required(kling_ratio), five_or_ten},
    five_or_ten_seconds<45, 90>};
const FalModel kling_2p1_master_image_to_video{"fal-ai/kling-video/v2.1/master/image-to-video",
                                               {image_url, kling_prompt, required(kling_ratio), five_or_ten},
                                               five_or_ten_seconds<140, 280>};
const FalModel kling_2p5_turbo_pro_text_to_video{
    "fal-ai/kling-video/v2.5-turbo/pro/text-to-video",
    {kling_prompt, kling_ratio, kling_negative_prompt, five_or_ten, cfg_scale},
    five_or_ten_seconds<35, 70>};
// Takes no aspect_ratio, unlike the text model above; a ratio set by the caller is dropped from
// the body.
const FalModel kling_2p5_turbo_pro_image_to_video{
    "fal-ai/kling-video/v2.5-turbo/pro/image-to-video",
    {kling_prompt, image_url, five_or_ten, tail_image_url, kling_negative_prompt, cfg_scale},
    five_or_ten_seconds<35, 70>};
const FalModel kling_2p6_pro_text_to_video{
    "fal-ai/kling-video/v2.6/pro/text-to-video",
    {kling_prompt, kling_ratio, generate_audio, kling_negative_prompt, five_or_ten, cfg_scale},
    kling_2p6_pro_price};
const FalModel kling_2p6_pro_image_to_video{"fal-ai/kling-video/v2.6/pro/image-to-video",
                                            {kling_prompt, start_image_url, end_image_url, five_or_ten,
                                             kling_negative_prompt, generate_audio, list("voice_ids")},
                                            kling_2p6_pro_price};

// Any whole length from 3 to 15 seconds is offered, so these models are priced per second and not
// with five_or_ten_seconds.
static constexpr Keys kling_3_text = {kling_prompt,          kling_ratio,      generate_audio,
                                      kling_negative_prompt, three_to_fifteen, shot_type};
// Same fields as kling_3_text plus the two frames, which come right after the prompt.
static constexpr Keys kling_3_image = {kling_prompt,   start_image_url,       end_image_url,    kling_ratio,
                                       generate_audio, kling_negative_prompt, three_to_fifteen, shot_type};
const FalModel kling_3p0_pro_text_to_video{"fal-ai/kling-video/v3/pro/text-to-video", kling_3_text,
                                           kling_3p0_pro_price};
const FalModel kling_3p0_pro_image_to_video{"fal-ai/kling-video/v3/pro/image-to-video", kling_3_image,
                                            kling_3p0_pro_price};
const FalModel kling_3p0_standard_text_to_video{"fal-ai/kling-video/v3/standard/text-to-video", kling_3_text,
                                                kling_3p0_standard_price};
const FalModel kling_3p0_standard_image_to_video{"fal-ai/kling-video/v3/standard/image-to-video", kling_3_image,
                                                 kling_3p0_standard_price};

// Seedance

static constexpr FalKey seedance_resolution = word("resolution", "480p|720p|1080p"),
                        seedance_ratio = word("aspect_ratio", "auto|21:9|16:9|4:3|1:1|3:4|9:16"),
                        audio_unless_refused = with_default("true", generate_audio);

// The price depends on tokens of 1024 pixels at 30 frames per second. Calculate with double precision and in this
// order, because both affect the rounded price.
static uint64_t seedance_price(const FalInput& input, double rate) {
  // An unset resolution is priced as 720p and an unset duration as 5 seconds, the same defaults as
  // in is_five_seconds. Change them together, or the fixed prices and the formula will disagree
  // about a bare request.
  auto resolution = input.get("resolution").value_or("720p");
  // Pixels generated per second of video. Everything that isn't 480p or 720p is charged as 1080p.
  // The largest product, 62,208,000, still fits in an int.
  double pixels = resolution == "480p" ? 640 * 480 * 30 : resolution == "720p" ? 1280 * 720 * 30 : 1920 * 1080 * 30;
  // The rate is in dollars per million tokens and the last factor turns dollars into cents. Five
  // seconds of 720p are 27,648,000 * 5 / 1024 = 135,000 tokens, which at 2.4 make 32.4 cents,
  // rounded up to 33.
  return std::ceil(pixels * input.get_number("duration").value_or(5) * (1.0 / 1024) * rate / 1'000'000 * 100);
}
// Picks out the one combination for which a model has a fixed price instead of the formula's.
// Unset fields count as 720p and 5 seconds, so a request with neither matches "720p".
static bool is_five_seconds(const FalInput& input, std::string_view resolution) {
  return input.get("resolution").value_or("720p") == resolution && input.get_number("duration").value_or(5) == 5;
}
// The formula would give 24.3 cents, hence 25, for the 5-second 720p video that costs 18.
static uint64_t seedance_1_lite_price(const FalInput& input) {
  return is_five_seconds(input, "720p") ? 18 : seedance_price(input, 1.8);
}
// Here the exception is at 1080p: 303,750 tokens at 2.5 would round up to 76 cents, not 62. At
// 720p the formula holds and gives 34.
static uint64_t seedance_1_pro_price(const FalInput& input) {
  return is_five_seconds(input, "1080p") ? 62 : seedance_price(input, 2.5);
}
// Sound doubles the rate. Only an explicit false counts as silent, in agreement with
// audio_unless_refused, which sends true when the caller says nothing.
static uint64_t seedance_1p5_pro_price(const FalInput& input) {
  bool is_silent = is(input, "generate_audio", "false");
  // By the formula this case would cost 33 with sound and 17 without. A 4-second video comes to
  // 25.92, so it costs the same 26 as a 5-second one.
  if (is_five_seconds(input, "720p")) return is_silent ? 13 : 26;
  return seedance_price(input, is_silent ? 1.2 : 2.4);
}

// The fixed seed replaces whatever the caller sets: a seed of 3 is still sent as -1. The text
// given to fixed goes into the body without quotes.
const FalModel seedance_1_lite_image_to_video{
    "fal-ai/bytedance/seedance/v1/lite/image-to-video",
    {image_url, end_image_url, prompt, required(five_or_ten), required(seedance_resolution), seedance_ratio,
     fixed("seed", "-1"), no_safety_checker},
    seedance_1_lite_price};
// Duration and resolution are required in the body although the price function has defaults for
// both, so a price can be computed for an input whose body is still refused.
const FalModel seedance_1_pro_image_to_video{"fal-ai/bytedance/seedance/v1/pro/image-to-video",
                                             {image_url, prompt, required(word("duration", "3|4|5|6|7|8|9|10|11|12")),
                                              required(seedance_resolution), no_safety_checker},
                                             seedance_1_pro_price};

static constexpr FalKey four_to_twelve = word("duration", "4|5|6|7|8|9|10|11|12");
const FalModel seedance_1p5_pro_text_to_video{
    "fal-ai/bytedance/seedance/v1.5/pro/text-to-video",
    {prompt, seedance_resolution, seedance_ratio, four_to_twelve, no_safety_checker, audio_unless_refused},
    seedance_1p5_pro_price};
// Same keys as the text model with the two images added after the prompt, and the same price
// function, since images don't change the cost.
const FalModel seedance_1p5_pro_image_to_video{"fal-ai/bytedance/seedance/v1.5/pro/image-to-video",
                                               {prompt, image_url, end_image_url, seedance_resolution, seedance_ratio,
                                                four_to_twelve, no_safety_checker, audio_unless_refused},
                                               seedance_1p5_pro_price};

// Sora

static constexpr FalKey sora_seconds = number("duration", "4|8|12"), not_deleted = fixed("delete_video", "false"),
                        sora_prompt = at_least(1, at_most(5000, prompt));

static uint64_t sora_2_price(const FalInput& input) { return per_second(input, 4, {100}); }
// Only an explicit 720p gets the lower rate, so an unset resolution is charged as 1080p: 500
// tenths a second.
static uint64_t sora_2_pro_text_price(const FalInput& input) {
  return per_second(input, 4, {is(input, "resolution", "720p") ? 300u : 500u});
}
// The test is the other way round from the text model: "auto" and an unset resolution get the
// lower rate. Four seconds at "auto" cost 4 * 300 tenths = 120 cents. Merging the two functions
// would change the price of one of them.
static uint64_t sora_2_pro_image_price(const FalInput& input) {
  return per_second(input, 4, {is(input, "resolution", "1080p") ? 500u : 300u});
}

// sora_seconds is a number key, so the length goes out as 8 and not "8", unlike the word keys of
// the Veo and Kling models. delete_video is always sent as false.
const FalModel sora_2_text_to_video{"fal-ai/sora-2/text-to-video",
                                    {sora_prompt, word("resolution", "720p"), wide_or_tall, sora_seconds, not_deleted},
                                    sora_2_price};
const FalModel sora_2_pro_text_to_video{"fal-ai/sora-2/text-to-video/pro",
                                        {sora_prompt, to_1080p, wide_or_tall, sora_seconds, not_deleted},
                                        sora_2_pro_text_price};
const FalModel sora_2_image_to_video{
    "fal-ai/sora-2/image-to-video",
    {sora_prompt, image_url, word("resolution", "auto|720p"), wide_tall_or_auto, sora_seconds, not_deleted},
    sora_2_price};
// Adds "auto" to the resolutions and ratios of the text model, which is why it needs its own price
// function.
const FalModel sora_2_pro_image_to_video{
    "fal-ai/sora-2/image-to-video/pro",
    {sora_prompt, image_url, word("resolution", "auto|720p|1080p"), wide_tall_or_auto, sora_seconds, not_deleted},
    sora_2_pro_image_price};

// MiniMax

static constexpr FalKey seconds = number("duration"), minimax_resolution = word("resolution", "768P|2K"),
                        minimax_prompt = at_least(1, at_most(50'000, prompt));

// Adds a charge per image to the price per second. An unset resolution takes the 2K rate, because
// only an explicit 768P is cheaper.
static uint64_t minimax_h3_price(const FalInput& input) {
  auto images = input.get("image_urls");
  // The input holds the list as JSON text, so it has to be parsed to be counted. Without images
  // the count is 0.
  uint64_t count = images ? json::read<std::vector<std::string>>(*images)->size() : 0;
  // The first five images are free and each further one costs 8 cents. The comparison keeps the
  // unsigned subtraction from wrapping around below five. Seven images at 2K cost 5 * 260 tenths +
  // 8 * 2 = 146 cents.
  return per_second(input, 5, {is(input, "resolution", "768P") ? 160u : 260u}) + 8 * (count > 5 ? count - 5 : 0);
}

const FalModel minimax_h3_text_to_video{
    "minimax/h3/text-to-video",
    {minimax_prompt, seconds, minimax_resolution, word("aspect_ratio", "21:9|16:9|4:3|1:1|3:4|9:16")},
    minimax_h3_price};
const FalModel minimax_h3_image_to_video{"minimax/h3/image-to-video",
                                         {minimax_prompt, image_url, end_image_url, seconds, minimax_resolution},
                                         minimax_h3_price};
// The three lists are read from image_urls, video_urls and audio_urls and sent with a reference_
// prefix. Of these only the images add to the price.
const FalModel minimax_h3_reference_to_video{
    "minimax/h3/reference-to-video",
    {minimax_prompt, sent_as("reference_image_urls", list("image_urls")),
     sent_as("reference_video_urls", list("video_urls")), sent_as("reference_audio_urls", list("audio_urls")), seconds,
     minimax_resolution, word("aspect_ratio", "adaptive|21:9|16:9|4:3|1:1|3:4|9:16")},
    minimax_h3_price};

// Vidu

static constexpr FalKey vidu_ratio = word("aspect_ratio", "16:9|9:16|4:3|3:4|1:1"),
                        vidu_resolution = word("resolution", "360p|540p|720p|1080p"),
                        vidu_audio = sent_as("audio", generate_audio), vidu_prompt = at_most(2000, prompt);
static constexpr Keys vidu_text = {vidu_prompt, seconds, seed, vidu_ratio, vidu_resolution, vidu_audio};
// Has no ratio key, unlike the other Vidu lists.
static constexpr Keys vidu_image = {vidu_prompt, image_url, end_image_url, seconds, seed, vidu_resolution, vidu_audio};
// Differs from vidu_references only in the prompt, which isn't held to the 2000 characters of
// vidu_prompt here.
static constexpr Keys vidu_reference = {prompt,     reference_image_urls, seconds,   seed,
                                        vidu_ratio, vidu_resolution,      vidu_audio};
static constexpr Keys vidu_references = {vidu_prompt, reference_image_urls, seconds,   seed,
                                         vidu_ratio,  vidu_resolution,      vidu_audio};

// Small is the rate for 360p and 540p, Large for the rest and for an unset resolution, in tenths
// of a cent per second. Sound makes no difference: three silent seconds at 77 are 231 tenths,
// charged as 24 cents.
template <uint64_t Small, uint64_t Large>
static uint64_t vidu_price(const FalInput& input) {
  bool is_small = is(input, "resolution", "360p") || is(input, "resolution", "540p");
  return per_second(input, 5, {is_small ? Small : Large});
}

const FalModel vidu_q3_text_to_video{"fal-ai/vidu/q3/text-to-video", vidu_text, vidu_price<70, 154>};
const FalModel vidu_q3_turbo_text_to_video{"fal-ai/vidu/q3/text-to-video/turbo", vidu_text, vidu_price<35, 77>};
const FalModel vidu_q3_image_to_video{"fal-ai/vidu/q3/image-to-video", vidu_image, vidu_price<70, 154>};
const FalModel vidu_q3_turbo_image_to_video{"fal-ai/vidu/q3/image-to-video/turbo", vidu_image, vidu_price<35, 77>};
const FalModel vidu_q3_reference_to_video{"fal-ai/vidu/q3/reference-to-video", vidu_reference, vidu_price<70, 154>};
const FalModel vidu_q3_reference_to_video_mix{"fal-ai/vidu/q3/reference-to-video/mix", vidu_references,
                                              vidu_price<70, 154>};

// Flux 3

static constexpr FalKey seconds_or_auto = or_other(number("duration", "auto")),
                        flux_ratio = word("aspect_ratio", "auto|21:9|2:1|16:9|4:3|1:1|3:4|9:16"),
                        flux_tolerance = fixed("safety_tolerance", "4"), flux_end_image_url = required(end_image_url);

// Whole cents per second, whether or not there is sound. A duration of "auto" is not a number, so
// it is priced like an unset one, as 5 seconds: 5 * 17 = 85 cents.
static uint64_t flux_3_price(const FalInput& input) {
  return input.get_number("duration").value_or(5) * (is(input, "resolution", "1080p") ? 29 : 17);
}
// One rate is enough because the draft models have no resolution key.
static uint64_t flux_3_draft_price(const FalInput& input) { return input.get_number("duration").value_or(5) * 6; }

// Lengths are sent as numbers but "auto" as a string, which is what or_other adds to the number
// key. The safety tolerance is always the number 4.
const FalModel flux_3_text_to_video{"blackforestlabs/flux-3/text-to-video",
                                    {prompt, seconds_or_auto, to_1080p, flux_ratio, generate_audio, flux_tolerance},
                                    flux_3_price};
const FalModel flux_3_image_to_video{
    "blackforestlabs/flux-3/image-to-video",
    {prompt, image_url, seconds_or_auto, to_1080p, flux_ratio, generate_audio, flux_tolerance},
    flux_3_price};
// Uses seconds instead of seconds_or_auto, so "auto" is not among the lengths here, and the end
// image is required.
const FalModel flux_3_first_last_frame_to_video{
    "blackforestlabs/flux-3/first-last-frame-to-video",
    {prompt, start_image_url, flux_end_image_url, seconds, to_1080p, flux_ratio, generate_audio, flux_tolerance},
    flux_3_price};
const FalModel flux_3_draft_text_to_video{"blackforestlabs/flux-3/text-to-video/draft",
                                          {prompt, seconds_or_auto, flux_ratio, generate_audio, flux_tolerance},
                                          flux_3_draft_price};
const FalModel flux_3_draft_image_to_video{
    "blackforestlabs/flux-3/image-to-video/draft",
    {prompt, image_url, seconds_or_auto, flux_ratio, generate_audio, flux_tolerance},
    flux_3_draft_price};
const FalModel flux_3_draft_first_last_frame_to_video{
    "blackforestlabs/flux-3/first-last-frame-to-video/draft",
    {prompt, start_image_url, flux_end_image_url, seconds, flux_ratio, generate_audio, flux_tolerance},
    flux_3_draft_price};

namespace per_model_endpoints {

// Always sent as true. An auto_fix chosen by the caller has no effect in the lists that use
// fixed_up.
static constexpr FalKey enhanced = fixed("enhance_prompt", "true"), fixed_up = fixed("auto_fix", "true");
// The lists in this namespace serve the same endpoints as the ones above, with other fields and
// another field order. This one leaves out negative_prompt, seed, auto_fix and safety_tolerance.
static constexpr Keys veo_3_image = {image_url, veo_prompt, wide_tall_or_auto, to_1080p, four_to_eight, generate_audio};
// Stops at 1080p, while veo_text_4k for the same endpoint goes up to 4k. The price function is
// shared, but its 4k rates don't apply to these values.
static constexpr Keys veo_3p1_text = {veo_prompt, wide_or_tall, four_to_eight, negative_prompt,
                                      enhanced,   fixed_up,     to_1080p,      generate_audio};
static constexpr Keys veo_3p1_image = {veo_prompt,    image_url,         generate_audio,
                                       four_to_eight, wide_tall_or_auto, to_1080p};
static constexpr Keys veo_3p1_frames = {veo_prompt,    first_frame_url,   last_frame_url, generate_audio,
                                        four_to_eight, wide_tall_or_auto, to_1080p};

// Has the name of a model in the enclosing namespace. Inside this namespace the plain name means
// this one, which puts the image before the prompt.
const FalModel veo_2_image_to_video{"fal-ai/veo2/image-to-video", {image_url, prompt, five_to_eight}, veo_2_price};
const FalModel veo_3_image_to_video{"fal-ai/veo3/image-to-video", veo_3_image, veo_3_price};
const FalModel veo_3_fast_image_to_video{"fal-ai/veo3/fast/image-to-video", veo_3_image, veo_3_fast_price};
const FalModel veo_3p1_text_to_video{"fal-ai/veo3.1", veo_3p1_text, veo_3p1_price};
const FalModel veo_3p1_image_to_video{"fal-ai/veo3.1/image-to-video", veo_3p1_image, veo_3p1_price};
const FalModel veo_3p1_first_last_frame_to_video{"fal-ai/veo3.1/first-last-frame-to-video", veo_3p1_frames,
                                                 veo_3p1_price};
const FalModel veo_3p1_fast_text_to_video{"fal-ai/veo3.1/fast", veo_3p1_text, veo_3p1_fast_price};
const FalModel veo_3p1_fast_image_to_video{"fal-ai/veo3.1/fast/image-to-video", veo_3p1_image, veo_3p1_fast_price};
const FalModel veo_3p1_fast_first_last_frame_to_video{"fal-ai/veo3.1/fast/first-last-frame-to-video", veo_3p1_frames,
                                                      veo_3p1_fast_price};
// Unlike its namesake above it requires a ratio and sends neither a negative prompt nor cfg_scale.
// The prices are the same.
const FalModel kling_1p6_pro_image_to_video{
    "fal-ai/kling-video/v1.6/pro/image-to-video",
    {image_url, tail_image_url, kling_prompt, required(kling_ratio), five_or_ten},
    five_or_ten_seconds<48, 95>};

}  // namespace per_model_endpoints

}  // namespace fal_models
