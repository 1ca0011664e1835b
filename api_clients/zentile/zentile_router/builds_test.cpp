/*
 * Checks the router in two ways. The first tests are tables: `check` turns the JSON fragment of a
 * row into a builder, calls `build2`, and compares a piece of the debug text or of the error, and
 * the estimated cents. The later tests sweep combinations of options: they pass a request through
 * `as_served` and `build2`, then let fal's client judge the body or compare the provider's cost
 * with the in-house price. Where the sweeps call `send_request`, they expect it to fail on a
 * malformed webhook address.
 */
#include <gtest/gtest.h>

#include "api_clients/zentile/zentile_router/router.h"
#include "lib/json/json.h"

namespace {

using enum RequestMismatchMitigationStrategy;
using enum RouterProvider;
using Strategy = RequestMismatchMitigationStrategy;
using Video = GenerateVideoRequestBuilder;
using Image = GenerateImageRequestBuilder;
using Mesh = GenerateMeshRequestBuilder;
using Splat = GenerateSplatRequestBuilder;
using Audio = GenerateAudioRequestBuilder;

// An empty `expected` is contained in any text, so such a row tests the price alone. Absent cents
// mean that no estimate is expected, so a row for an error can leave them out.
struct Case {
  std::string_view model, options;  // fields of the builder as JSON, with ' instead of "
  std::string_view expected;        // part of the request's debug text or of the error, also with ' instead of "
  std::optional<uint64_t> cents = {};
  Strategy strategy = PayMoreUpgrade;
};

// Wraps the fragment in an object that also names the model, provider and strategy, and parses it,
// so the tables also exercise the reading of builders from JSON.
template <class Builder>
Builder builder_of(std::string_view model, std::string_view options, RouterProvider provider, Strategy strategy) {
  // The comma depends on `options`, because JSON doesn't allow one after the last member.
  auto text = fmt::format("{{'model':'{}','provider':'{}','request_mismatch_mitigation_strategy':'{}'{}{}}}", model,
                          provider, strategy, options.empty() ? "" : ",", options);
  // As a consequence, no value in a row can contain an apostrophe of its own.
  std::ranges::replace(text, '\'', '"');
  auto builder = json::read<Builder>(text);
  EXPECT_TRUE(builder) << text << builder.error().display();
  // If a row can't be parsed, a default builder takes its place, so the remaining rows are still
  // checked.
  return builder.value_or(Builder{});
}

template <class Builder>
void check(RouterProvider provider, std::initializer_list<Case> cases) {
  for (const auto& [model, options, expected, cents, strategy] : cases) {
    // Rows share the expectations below, so the trace is what tells which row failed.
    SCOPED_TRACE(fmt::format("{} {} {}", model, options, strategy));
    auto request = build2(builder_of<Builder>(model, options, provider, strategy));
    auto outcome = request ? request->debug() : request.error().display();
    std::ranges::replace(outcome, '"', '\'');
    EXPECT_TRUE(outcome.contains(expected)) << outcome;
    // For a refused request the estimate is empty, so a row with a price also demands that the
    // request was built.
    EXPECT_EQ(request ? request->estimate_cost().cost_in_usd_cents : std::nullopt, cents) << outcome;
  }
}

// Fills the place of the price in a row that expects an error and also has to name its strategy.
constexpr std::optional<uint64_t> refused;
// A macro, unlike a constant, can be joined with the neighbouring string literals of a row.
#define START "'start_frame':{'Url':'s'}"
#define END "'end_frame':{'Url':'e'}"

// The in-house price covers the provider's cost: flux_3_draft is charged at 35 cents here, while
// the table for fal expects an order of it to cost 30. Options are brought into the model's range
// before pricing, so 25 seconds become 20 for flux_3, and 7 videos become 4 for seedance_2p0. The
// empty list in that row isn't charged as a reference: four videos cost 370 cents, while a single
// one with a reference costs 111.
TEST(RouterBuildTest, ChargesForVideos) {
  // veo_3p1 costs 48 cents a second in these rows: 5 seconds are charged as 6, 6 × 48 = 288, an
  // extended video as 7, 336, and one with reference images as 8, 384. With PayLessDowngrade, 7
  // seconds are still quoted at 384 cents, though the order to fal is then for 6 seconds. The row
  // with `auto_3k` spells out the whole record, so a field that is added to it, removed or moved
  // makes that row fail.
  check<Video>(
      Zentile,
      {
          {"grok_imagine_video", "'start_frame':{'MediaFileToken':'m'}", "", 74},
          {"grok_imagine_video_1p5",
           "'duration_seconds':6,'resolution':'ten_eighty_p','reference_images':{'MediaFileTokens':['a','b','c']}", "",
           161},
          {"minimax_h3",
           "'resolution':'ten_eighty_p','duration_seconds':6,'reference_images':{'MediaFileTokens':['1','2','3','4','5'"
           ",'6','7']}",
           "", 198},
          {"sora_2_pro", "'start_frame':{'MediaFileToken':'m'}", "", 138},
          {"flux_3", "'resolution':'four_k','duration_seconds':25", "'duration_seconds':20", 667},
          {"flux_3_draft", "", "", 35},
          {"veo_3p1_fast", "'resolution':'four_k','generate_audio':false", "", 198},
          {"veo_3p1_lite", "'resolution':'two_k'", "", 74},
          {"seedance_2p0", "'reference_videos':{'MediaFileTokens':['v']}", "", 111},
          {"seedance_2p0", "'reference_videos':{'MediaFileTokens':[]},'video_batch_count':7", "'video_batch_count':4",
           370},
          {"seedance_2p0_fast", "'resolution':'ten_eighty_p'", "'resolution':'seven_twenty_p'", 64},
          {"seedance_2p0_bp", "'reference_videos':{'MediaFileTokens':['v']},'resolution':'four_k'", "", 595},
          {"seedance_2p0_bpu_mini", "'reference_videos':{'MediaFileTokens':['v']},'resolution':'half_k'", "", 23},
          {"seedance_2p5", "'reference_videos':{'MediaFileTokens':['v']}", "", 555},
          {"seedance_2p5", "'reference_videos':{'MediaFileTokens':['v']},'total_reference_video_input_seconds':12", "",
           270},
          {"seedance_2p5", "'reference_videos':{'MediaFileTokens':['v']},'total_reference_video_input_seconds':3", "",
           143},
          {"seedance_2p5_u", "'maybe_output_format':'mov','generate_audio':false", "'output_format':'mov'", 158},

          // We charge for what will be generated, not for what was requested.
          {"kling_2p6_pro", "'duration_seconds':11", "'duration_seconds':10", 161},
          {"seedance_1p5_pro", "'duration_seconds':3", "'duration_seconds':12", 90},
          {"seedance_1p0_lite", "'resolution':'half_k'", "'resolution':'ten_eighty_p'", 58},
          {"happy_horse_1p0", "'resolution':'half_k'", "", 171},
          {"sora_2_pro", "'start_frame':{'MediaFileToken':'m'},'resolution':'four_eighty_p'", "", 230},
          {"vidu_q3", "'duration_seconds':1", "", 17},
          {"veo_3", "'duration_seconds':5", "", 384},
          {"veo_3p1", "'duration_seconds':5", "", 288},
          {"veo_3p1", "'duration_seconds':7,'resolution':'four_k','reference_videos':{'MediaFileTokens':['v']}", "",
           336},
          {"veo_3p1", "'reference_videos':{'MediaFileTokens':['v']}", "'duration_seconds':7", 336},
          {"veo_3p1", "'reference_images':{'MediaFileTokens':['a']}", "'duration_seconds':8", 384},
          {"veo_3p1_lite",
           "'start_frame':{'MediaFileToken':'s'},'end_frame':{'MediaFileToken':'e'},'duration_seconds':4",
           "'duration_seconds':8", 46},
          {"grok_imagine_video", "'reference_images':{'MediaFileTokens':['a']},'duration_seconds':15",
           "'duration_seconds':10", 92},
          {"grok_imagine_video", "'video_batch_count':4,'duration_seconds':1", "", 10},

          // A quote isn't based on the provider's cheapest replacement.
          {"seedance_1p5_pro", "'resolution':'four_k','duration_seconds':20", "", 202, PayLessDowngrade},
          {"vidu_q3", "'resolution':'two_k'", "", 82, PayLessDowngrade},
          {"happy_horse_1p0", "'resolution':'two_k'", "", 171, PayLessDowngrade},
          {"veo_3p1_lite", "'resolution':'half_k'", "'resolution':'four_eighty_p'", 46, PayLessDowngrade},
          {"sora_2_pro", "'resolution':'four_eighty_p','duration_seconds':6", "", 230, PayLessDowngrade},
          {"veo_3", "'duration_seconds':5,'generate_audio':false", "", 144, PayLessDowngrade},
          {"veo_3_fast", "'duration_seconds':10", "", 138, PayLessDowngrade},
          {"veo_3p1", "'duration_seconds':7", "", 384, PayLessDowngrade},
          {"veo_3p1_fast", "'duration_seconds':7", "", 132, PayLessDowngrade},
          {"veo_3p1_lite", "'duration_seconds':5", "", 35, PayLessDowngrade},

          {"veo_3",
           "'aspect_ratio':'auto_3k','negative_prompt':'n','idempotency_token':'t','maybe_output_format':'mov'",
           "{'idempotency_token':'t','model':'veo_3','prompt':null,'negative_prompt':null,'start_frame_image_media_"
           "token':null,"
           "'end_frame_image_media_token':null,'reference_image_media_tokens':null,'reference_video_media_tokens':null,"
           "'reference_audio_media_tokens':null,'reference_character_tokens':null,'resolution':null,'aspect_ratio':'"
           "square',"
           "'bitrate':null,'quality':null,'duration_seconds':null,'video_batch_count':1,'generate_audio':null,'"
           "estimate_only':null}",
           384},
          {"veo_3", "'aspect_ratio':'wide_twenty_one_by_nine'", "'WideTwentyOneByNine' for field 'aspect_ratio'",
           refused, ErrorOut},
          {"kling_1p6_pro", "'duration_seconds':7",
           "Client error: Model does not support '7' for field 'duration_seconds'", refused, ErrorOut},
          {"veo_3", "'video_batch_count':0", "Cannot request zero generations"},
          {"veo_3", "'reference_audio':{'Urls':[]}", "only supports media tokens"},
          {"seedance_2p5_u", "'end_frame':{'MediaFileToken':'m'}",
           "'Seedance 2.5 Ultra requires a start frame when an end frame is set'"},
          {"minimax_h3_turbo", "", "Video generation for model `MinimaxH3Turbo` is not supported for provider Zentile"},
      });
}

// The media decide the endpoint: flux_3 without media uses text-to-video, and with both frames
// first-last-frame-to-video; vidu_q3 uses reference-to-video for one image and mix for two. The
// estimate follows the adjusted values. flux_3 costs 85 cents for 5 seconds, 17 a second, so 21
// requested seconds are cut to 20 and cost 340.
TEST(RouterBuildTest, OrdersVideosFromFal) {
  // Strictness isn't uniform. Some conflicts fail under the default strategy too, such as an end
  // frame without a start frame for flux_3_draft, or 9 + 3 + 1 = 13 reference files for
  // minimax_h3, whose limit is 12. Conversely, veo_2 with a start frame is built under ErrorOut,
  // though neither the ratio nor the negative prompt reaches the body. An empty list of tokens is
  // refused as reference audio for minimax_h3, but passes as reference images for vidu_q3_turbo.
  check<Video>(
      Fal,
      {
          {"flux_3", "", "flux-3/text-to-video {'prompt':'','duration':5,'safety_tolerance':4}", 85},
          {"flux_3",
           START "," END ",'duration_seconds':21,'resolution':'four_eighty_p','aspect_ratio':'tall_two_by_three'",
           "first-last-frame-to-video "
           "{'prompt':'','start_image_url':'s','end_image_url':'e','duration':20,'resolution':'720p','aspect_ratio':'"
           "auto',",
           340},
          {"flux_3_draft", "'resolution':'four_k'", "text-to-video/draft", 30, ErrorOut},
          {"flux_3_draft", "'reference_audio':{'Urls':['a']}", "'Flux 3 does not support audio references'"},
          {"flux_3_draft", END, "'Flux 3 Draft requires a start_frame when end_frame is provided'"},
          {"flux_3", "'end_frame':{'MediaFileToken':'m'}", "Fal only supports image URLs for image inputs"},
          {"kling_1p6_pro", END ",'reference_images':{'Urls':['a','b']},'duration_seconds':3",
           "elements {'prompt':'','input_image_urls':['a','b'],'duration':'10'}", 98},
          {"kling_1p6_pro", END ",'reference_images':{'Urls':['a']}", "elements-to-video cannot also accept", refused,
           ErrorOut},
          {"kling_1p6_pro", START "," END ",'reference_images':{'Urls':[]}", "'image_url':'s','tail_image_url':'e'}",
           48},
          {"kling_2p1_pro", START ",'negative_prompt':'n'", "{'image_url':'s','prompt':'','aspect_ratio':'16:9'}", 45},
          {"kling_2p1_pro", "", "'Kling 2.1 Pro requires a starting frame' for field 'start_frame'"},
          {"kling_2p1_master", START ",'end_frame':{'MediaFileToken':'m'}", "Master does not support an ending frame"},
          {"kling_2p5_turbo_pro", "'end_frame':{'MediaFileToken':'m'}", "requires a start_frame"},
          {"kling_2p5_turbo_pro", "'reference_images':{'MediaFileTokens':['m']},'duration_seconds':20",
           "text-to-video {'prompt':'','duration':'5'}", 35, PayLessDowngrade},
          {"kling_2p6_pro", "'end_frame':{'MediaFileToken':'m'}", "Fal only supports image URLs"},
          {"kling_2p6_pro", START ",'aspect_ratio':'wide_four_by_three'", "'WideFourByThree'", refused, ErrorOut},
          {"kling_3p0_standard", START ",'aspect_ratio':'tall','duration_seconds':11,'generate_audio':false",
           "'start_image_url':'s',"
           "'aspect_ratio':'9:16','generate_audio':false,'duration':'11'}",
           185},
          {"minimax_h3",
           "'reference_images':{'Urls':['1','2','3','4','5','6','7']},'resolution':'seven_twenty_p','duration_seconds':"
           "6,'aspect_ratio':'auto'",
           "'7'],'duration':6,'resolution':'768P'}", 112},
          {"minimax_h3", "'reference_videos':{'Urls':['v']},'reference_audio':{'Urls':['a']}",
           "'reference_video_urls':['v'],'reference_audio_urls':['a']}", 130},
          {"minimax_h3", "'reference_audio':{'Urls':['a']}", "requires at least one reference image or video"},
          {"minimax_h3",
           "'reference_images':{'Urls':['1','2','3','4','5','6','7','8','9']},'reference_videos':{'Urls':['1','2','3']}"
           ",'reference_audio':{'Urls':['a']}",
           "'MiniMax H3 supports at most 12 reference files overall, got 13'"},
          {"minimax_h3", "'reference_audio':{'MediaFileTokens':[]}", "Fal only supports image URLs"},
          {"seedance_1p0_lite", START, "'duration':'5','resolution':'720p','seed':-1,'enable_safety_checker':false}",
           18},
          {"seedance_1p0_lite", START ",'end_frame':{'MediaFileToken':'m'}",
           "not media file tokens' for field 'end_frame'"},
          {"seedance_1p5_pro", "'aspect_ratio':'auto_3k','duration_seconds':3,'resolution':'four_k'",
           "'resolution':'1080p','aspect_ratio':'1:1','duration':'12'", 175},
          {"seedance_1p5_pro", "'start_frame':{'MediaFileToken':'m'}", "for field 'start_frame/end_frame'"},
          {"sora_2", "'aspect_ratio':'auto','duration_seconds':5", "{'prompt':'','duration':12,'delete_video':false}",
           120},
          {"sora_2_pro", START ",'aspect_ratio':'auto'", "'resolution':'720p','aspect_ratio':'auto'", 120},
          {"veo_2", START ",'aspect_ratio':'square','negative_prompt':'n'", "{'prompt':'','image_url':'s'}", 250,
           ErrorOut},
          {"veo_3", "'aspect_ratio':'auto'", "'Auto' for field 'aspect_ratio'", refused, ErrorOut},
          {"veo_3_fast", START ",'duration_seconds':7", "'aspect_ratio':'auto','duration':'4s','generate_audio':true}",
           60, PayLessDowngrade},
          {"veo_3p1", "'aspect_ratio':'auto','duration_seconds':7", "veo3.1 {'prompt':'','duration':'6s'}", 240,
           PayLessDowngrade},
          {"veo_3p1",
           "'reference_videos':{'Urls':['v']},'aspect_ratio':'square','duration_seconds':7,'resolution':'four_k'",
           "extend-video {'prompt':'','video_url':'v','aspect_ratio':'auto','duration':'7s','resolution':'720p'}", 280},
          {"veo_3p1_fast", "'reference_videos':{'Urls':['v']},'resolution':'four_k'",
           "'Veo 3.1 Fast extend-video does not support 4k'", refused, ErrorOut},
          {"veo_3p1", "'reference_videos':{'Urls':['v','w']}", "requires exactly 1 reference video, got 2"},
          {"veo_3p1", END ",'reference_images':{'Urls':['a']}",
           "reference-to-video cannot combine end_frame with reference_images"},
          {"veo_3p1", END ",'duration_seconds':5", "'5' for field 'duration_seconds'", refused, ErrorOut},
          {"veo_3p1_lite", START "," END ",'resolution':'four_k'",
           "'first_frame_url':'s','last_frame_url':'e','duration':'8s','resolution':'1080p'}", 64, PayLessDowngrade},
          {"veo_3p1", "", "veo3.1 {'prompt':'','duration':'6s'}", 240},
          {"veo_3p1_fast", "'reference_images':{'Urls':['a']},'duration_seconds':4", "'duration':'8s'}", 120},
          {"veo_3p1", "'reference_images':{'Urls':['a']},'duration_seconds':4", "'4' for field 'duration_seconds'",
           refused, ErrorOut},
          {"veo_3p1_fast", "'reference_videos':{'Urls':['v']},'resolution':'ten_eighty_p'", "'TenEightyP'", refused,
           ErrorOut},
          {"vidu_q3", "'reference_images':{'Urls':['a']},'resolution':'four_eighty_p','duration_seconds':8",
           "reference-to-video {'prompt':'','reference_image_urls':['a'],'duration':8,'resolution':'540p'}", 56,
           ErrorOut},
          {"vidu_q3", "'reference_images':{'Urls':['a','b']},'generate_audio':false",
           "mix {'prompt':'','reference_image_urls':['a','b'],'audio':false}", 77},
          {"vidu_q3", "'reference_images':{'Urls':['1','2','3','4','5']}",
           "'Vidu Q3 supports at most 4 reference images, got 5'"},
          {"vidu_q3_turbo", "'reference_images':{'MediaFileTokens':[]},'duration_seconds':0",
           "turbo {'prompt':'','duration':1}", 8},
          {"seedance_2p0", "", "`Seedance2p0` is not supported for provider Fal"},
      });
}

TEST(RouterBuildTest, OrdersVideosFromVezeroAndGrok) {
  // A lone end frame is treated in three ways: wan_3p0 uses it as the start frame, happy_horse_1p0
  // drops it even under ErrorOut, and seedance_2p5_preview refuses it. An empty list counts as
  // given for seedance_2p5, so it conflicts with a start frame, while wan_3p0 ignores such a list.
  // The measured length of reference videos is passed on in milliseconds, 12 seconds as 12000, and
  // leaves the price of wan_3p0 at 42 cents.
  check<Video>(
      VezeroWeb,
      {
          {"seedance_2p0", "'reference_videos':{'Urls':[]}",
           "Landscape16x9, output_resolution: SevenTwentyP, duration_seconds: 5, batch_count: 1", 78},
          {"seedance_2p0", "'reference_videos':{'Urls':['v']},'video_batch_count':9,'bitrate':'high'",
           "high_bitrate: true", 749},
          {"seedance_2p0_bp_mini", "'resolution':'ten_eighty_p'", "'TenEightyP' for field 'resolution'", refused,
           ErrorOut},
          {"seedance_2p0_bp", "", "`Seedance2p0BytePlus` is not supported for provider VezeroWeb"},
          {"seedance_2p5_preview", "'resolution':'four_eighty_p','bitrate':'high'", "high_bitrate: false", 87},
          {"seedance_2p5_preview", END, "has no keyframe mode; use reference_images' for field 'end_frame'"},
          {"seedance_2p5", START ",'reference_images':{'Urls':[]}", "cannot combine keyframes with reference media"},
          {"seedance_2p5", "'reference_character_tokens':[]", "'Seedance 2.5 does not support character references'"},
          {"happy_horse_1p0", END ",'duration_seconds':40,'video_batch_count':2", "start_frame: None, end_frame: None",
           408, ErrorOut},
          {"wan_3p0", END ",'reference_images':{'Urls':[]}", "start_frame: Some(Url('e')), end_frame: None", 42},
          {"wan_3p0_prime", "'duration_seconds':40,'resolution':'half_k','aspect_ratio':'tall_four_by_five'",
           "Portrait3x4, output_resolution: FourEightyP, duration_seconds: 30", 233, PayLessDowngrade},
          {"wan_3p0", "'reference_videos':{'Urls':['a','b']},'duration_seconds':29", "must not exceed 30s"},
          {"wan_3p0", "'reference_videos':{'Urls':['a','b']},'total_reference_video_input_seconds':12",
           "millis: Some(12000)", 42},
          {"wan_3p0", "'video_batch_count':2", "'Wan supports one video per request'", refused, ErrorOut},
          {"wan_3p0", START ",'reference_audio':{'Urls':['a']}", "'Wan cannot combine keyframes with reference media'"},
      });
  // Three rows fit 7 cents a second plus 1 for an input image: 15 seconds cost 15 × 7 = 105, or
  // 106 with a start frame, and a request with a reference image is cut to 10 seconds and costs 10
  // × 7 + 1 = 71. The limits are applied even under ErrorOut, where 20 seconds become 15. If both
  // a start frame and references are given, the references are dropped. A token can't serve as the
  // image of grok_imagine_video_1p5, which is then refused as text-to-video.
  check<Video>(
      GrokApi,
      {
          {"grok_imagine_video", "'duration_seconds':20,'resolution':'ten_eighty_p','aspect_ratio':'tall_four_by_five'",
           "Some(Portrait9x16), duration: Some(15), resolution: Some(SevenTwentyP)", 105, ErrorOut},
          {"grok_imagine_video", START ",'reference_images':{'Urls':['a']},'resolution':'one_k','duration_seconds':0",
           "reference_images: None", 6},
          {"grok_imagine_video", "'reference_images':{'Urls':['a']},'duration_seconds':15",
           "duration: Some(10), resolution: Some(SevenTwentyP)", 71},
          {"grok_imagine_video", START ",'duration_seconds':15", "duration: Some(15)", 106},
          {"grok_imagine_video_1p5", "'reference_images':{'Urls':['a','b']},'resolution':'four_k','duration_seconds':2",
           "url: Some('a'), file_id: None }), reference_images: None", 51},
          {"grok_imagine_video_1p5", "'start_frame':{'MediaFileToken':'m'}", "text-to-video isn't supported"},
      });
}

TEST(RouterBuildTest, BuildsImages) {
  // Images given as tokens enter the record and the price, while a URL leaves `image_media_tokens`
  // null: gpt_image_2p5_flare costs 14 cents with three tokens, but 4 with one URL. This differs
  // from videos and meshes, where the rows expect URLs to be refused in-house.
  check<Image>(
      Zentile,
      {
          {"gpt_image_1",
           "'aspect_ratio':'tall','quality':'medium','image_batch_count':2,'image_inputs':{'MediaFileTokens':['a','b','"
           "c']}",
           "", 20},
          {"gpt_image_2p5_flare", "'image_inputs':{'MediaFileTokens':['a','b','c']}", "", 14},
          {"gpt_image_2p5_flare", "'image_inputs':{'Urls':['a']}", "'image_media_tokens':null", 4},
          {"qwen_edit_2511_angles", "'image_inputs':{'MediaFileTokens':['a','b']},'image_batch_count':3,'zoom':2",
           "'adjust_zoom':2.0", 14},
          {"flux_2_lora_angles", "'image_inputs':{'MediaFileTokens':[]}", "exactly one input image, got 0"},
          {"nano_banana", "'image_batch_count':8", "'8' for field 'image_batch_count'", refused, ErrorOut},
      });
  // Values out of range are replaced: 6 images become 4 for flux_1_dev, and a vertical angle of 75
  // becomes 60. A batch of 0 is an error instead of being raised to 1. The strict row for
  // seedream_4p5 has a wrong ratio and a batch of 0, and it expects the complaint about the ratio,
  // so the order of the checks matters. An empty list of images leads flux_1_dev to its
  // text-to-image endpoint, whereas flux_pro_1p1 refuses it.
  check<Image>(
      Fal,
      {
          {"flux_1_dev", "'image_inputs':{'Urls':[]},'aspect_ratio':'tall','image_batch_count':6",
           "flux/dev {'prompt':'','image_size':'portrait_4_3','num_images':4,", 12},
          {"flux_1_dev", "'image_inputs':{'Urls':['a','b','c']}",
           "'Flux 1 Dev image-to-image supports exactly 1 image, got 3'"},
          {"flux_1_dev", "'image_inputs':{'MediaFileTokens':[]},'image_batch_count':0",
           "Cannot request zero generations"},
          {"flux_1_schnell", "'image_inputs':{'Urls':['a']},'aspect_ratio':'auto','prompt':'p'",
           "redux {'image_url':'a','num_images':1,", 1},
          {"flux_pro_1p1", "'image_inputs':{'Urls':[]}", "'Flux Pro 1.1 is text-to-image only'"},
          {"flux_pro_1p1_ultra", "'aspect_ratio':'auto_3k'", "'Auto3k' for field 'aspect_ratio'", refused, ErrorOut},
          {"flux_2_lora_angles", "'image_inputs':{'Urls':['a']},'vertical_angle':75,'aspect_ratio':'tall_two_by_three'",
           "'vertical_angle':60.0,'image_size':'square_hd'", 2},
          {"qwen_edit_2511_angles", "'image_inputs':{'Urls':['a']},'vertical_angle':-15,'prompt':'p'",
           "'vertical_angle':-15.0,'additional_prompt':'p','num_images':1", 4},
          {"qwen_edit_2511_angles", "", "require at least one input image URL"},
          {"gpt_image_1", "'image_inputs':{'Urls':['a']},'aspect_ratio':'wide','quality':'max'",
           "'image_size':'1536x1024','quality':'high'", 27},
          {"gpt_image_2", "'aspect_ratio':'auto_2k'", "{'prompt':'','quality':'high','num_images':1", 23},
          {"gpt_image_2p5_sunburst", "'image_inputs':{'Urls':['a']},'quality':'auto'",
           "sunburst/edit {'prompt':'','image_urls':['a'],'quality':'auto'", 11},
          {"nano_banana", "'aspect_ratio':'auto_3k'", "'aspect_ratio':'9:16'", 4},
          {"nano_banana_2", "'aspect_ratio':'wide','resolution':'four_eighty_p'",
           "'aspect_ratio':'3:2','resolution':'0.5K'", 6},
          {"nano_banana_pro", "'aspect_ratio':'auto','resolution':'three_k'", "{'prompt':'','resolution':'2K'", 15},
          {"seedream_4", "'aspect_ratio':'auto'", "'image_size':'square'", 3},
          {"seedream_4p5", "'aspect_ratio':'wide_three_by_two','image_batch_count':0", "'WideThreeByTwo'", refused,
           ErrorOut},
          {"seedream_5_lite", "'resolution':'four_k'", "'image_size':'auto_3K'", 4},
          {"midjourney_7", "", "`Midjourney7` is not supported for provider Fal"},
      });
  // The estimate is per image: 3 images of midjourney_7_niji cost 3 × 5 = 15 cents, and a batch of
  // 9 for seedream_5p0_pro_u is cut to 8 and costs 80. Surplus reference images aren't cut: 15 are
  // refused where 14 are the limit, though that row isn't strict.
  check<Image>(
      VezeroWeb,
      {
          {"midjourney_7", "", "model: V7, prompt", 5},
          {"midjourney_8", "", "model: V8, prompt", 5},
          {"midjourney_7_niji", "'quality':'low','aspect_ratio':'tall','image_batch_count':3",
           "V7Niji, prompt: '', aspect_ratio: Portrait9x16", 15},
          {"midjourney_8", "'quality':'medium'", "quality: Some(Half)", 5},
          {"seedream_5p0_pro_u", "'resolution':'four_k','image_batch_count':9,'aspect_ratio':'wide_five_by_four'",
           "Auto, resolution: TwoK, batch_count: 8", 80},
          {"seedream_5p0_pro", "'image_inputs':{'Urls':['','','','','','','','','','','','','','','']}",
           "'15 reference images (max 14)'"},
      });
}

#define FRONT "'front_image':{'Url':'f'}"

// The file type is taken from the path of the address, whatever the case of its letters, so
// `a.OBJ?b` gives `obj`, but `a?b.obj` gives none, because there the suffix is in the query.
// tripo3d_h3p1 gets its views in the order front, left, back, which isn't the order of the
// builder's members. For rodin_2p5_fast, a front image after five references is left out.
TEST(RouterBuildTest, BuildsMeshes) {
  // The price depends on the features asked for: tripo3d_h3p1 costs 20 cents as bare geometry with
  // quads, but 78 with detailed texture and geometry.
  check<Mesh>(
      Zentile,
      {
          {"hunyuan_3d_3",
           "'mesh_output_type':'low_poly','enable_pbr':true,'face_count':9,'back_image':{'MediaFileToken':'b'}",
           "'back_image_media_token':'b'", 119},
          {"hunyuan_3d_3p1_pro", "'mesh_output_type':'geometry','enable_pbr':false,'enable_texture':false",
           "'enable_texture':false", 49},
          {"hunyuan_3d_2p1", "'mesh_output_type':'geometry'", "", 39},
          {"tripo3d_h3p1",
           "'front_image':{'MediaFileToken':'f'},'left_image':{'MediaFileToken':'l'},'mesh_output_type':'geometry','"
           "polygon_type':'quad'",
           "", 20},
          {"tripo3d_h3p1",
           "'front_image':{'MediaFileToken':'f'},'texture_quality':'detailed','geometry_quality':'detailed'", "", 78},
          {"hunyuan_3d_3p1_part", "'input_mesh':{'Url':'u'}", "only supports media tokens"},
      });
  // What the chosen endpoint can't use is dropped unless the row is strict: hunyuan_3d_3 with a
  // prompt and a back view is built as text-to-3d without the view. `reference_images` come before
  // `front_image` as candidates for the primary image, so two references and a front image count
  // as 3 where 1 is accepted, and the first reference is used. A face count of 4294967296 is one
  // more than 32 bits can hold and is cut to 4294967295.
  check<Mesh>(
      Fal,
      {
          {"hunyuan_3d_2p0", "'reference_images':{'Urls':['a','b']}," FRONT ",'mesh_output_type':'geometry'",
           "{'input_image_url':'a','textured_mesh':false}", 16},
          {"hunyuan_3d_2p1", "'reference_images':{'Urls':['a','b']}," FRONT,
           "'Expected at most 1 primary image, got 3'", refused, ErrorOut},
          {"hunyuan_3d_2p0", "'prompt':'p'", "''p'' for field 'prompt'", refused, ErrorOut},
          {"hunyuan_3d_2p0", "'prompt':'p'", "Invalid input: An input image is required for Hunyuan 3D 2.0"},
          {"hunyuan_3d_3",
           FRONT ",'prompt':'p','back_image':{'Url':'b'},'mesh_output_type':'low_poly','polygon_type':'quad','face_"
                 "count':4294967296,'enable_pbr':true",
           "{'input_image_url':'f','back_image_url':'b','face_count':4294967295,'generate_type':'LowPoly','polygon_"
           "type':'quadrilateral','enable_pbr':true}",
           90},
          {"hunyuan_3d_3", "'prompt':'p','back_image':{'MediaFileToken':'b'}", "text-to-3d {'prompt':'p'}", 38},
          {"hunyuan_3d_3", "'prompt':'p','back_image':{'MediaFileToken':'b'}",
           "'MediaFileToken(MediaFileToken('b'))' for field 'back_image'", refused, ErrorOut},
          {"hunyuan_3d_3_sketch", FRONT, "A prompt is required for Hunyuan 3D v3 sketch-to-3D"},
          {"hunyuan_3d_3p1_pro", FRONT ",'left_image':{'MediaFileToken':'l'}", "Fal only supports image URLs"},
          {"hunyuan_3d_3p1_pro", "'prompt':'p','mesh_output_type':'low_poly','polygon_type':'quad'", "{'prompt':'p'}",
           38},
          {"hunyuan_3d_3p1_rapid", "'mesh_output_type':'low_poly'", "'LowPoly' for field 'mesh_output_type'", refused,
           ErrorOut},
          {"hunyuan_3d_3p1_rapid", FRONT ",'mesh_output_type':'geometry'",
           "{'input_image_url':'f','enable_geometry':true}", 23},
          {"hunyuan_3d_3p1_part", "", "Hunyuan 3D v3.1 Part requires an input mesh file (FBX)"},
          {"hunyuan_3d_3p1_topology", "'input_mesh':{'Url':'a.OBJ?b'},'polygon_type':'quad'",
           "'input_file_type':'obj','polygon_type':'quadrilateral'}", 75, ErrorOut},
          {"hunyuan_3d_3p1_topology", "'input_mesh':{'Url':'a?b.obj'}", "{'input_file_url':'a?b.obj'}", 75},
          {"tripo3d_h3p1",
           FRONT
           ",'back_image':{'Url':'b'},'left_image':{'Url':'l'},'mesh_output_type':'geometry','polygon_type':'triangle'",
           "{'image_urls':['f','l','b'],'texture':false,'pbr':false,'quad':false}", 10},
          {"tripo3d_h3p1", "'prompt':'p','enable_texture':false,'enable_pbr':true,'texture_quality':'detailed'",
           "'texture':false,'pbr':true,'texture_quality':'detailed'}", 30},
          {"tripo3d_h3p1", "'back_image':{'Url':'b'}", "multi-view input requires a front/reference image"},
          {"meshy_v6", FRONT ",'mesh_output_type':'geometry','polygon_type':'quad'",
           "{'image_url':'f','topology':'quad','should_texture':false}", 80, ErrorOut},
          {"meshy_v6", "'prompt':'p','mesh_output_type':'geometry'", "'Geometry' for field 'mesh_output_type'", refused,
           ErrorOut},
          {"rodin_2p5_fast",
           "'reference_images':{'Urls':['1','2','3','4','5']}," FRONT ",'prompt':'p','enable_texture':false",
           "'5'],'prompt':'p','material':'None'}", 10},
          {"rodin_2p5_fast", "'reference_images':{'MediaFileTokens':[]}",
           "Rodin v2.5 Fast requires an input image or a prompt"},
      });
}

TEST(RouterBuildTest, BuildsSplatsAndAudio) {
  // The record can name another model than the request does: marble_0p1_mini is written as
  // marble_1p0_draft. An image together with a video is priced here, though the provider's strict
  // row for marble_1p0 refuses that combination.
  check<Splat>(Zentile,
               {
                   {"marble_0p1_mini", "", "'model':'marble_1p0_draft'", 24},
                   {"marble_1p1", "'reference_images':{'MediaFileTokens':['a']},'is_panoramic':true", "", 156},
                   {"marble_1p1_plus",
                    "'reference_images':{'MediaFileTokens':['a']},'reference_video':{'MediaFileToken':'v'}", "", 323},
               });
  // An empty prompt counts as a prompt and gives a text input, while a request with no prompt,
  // image or video is refused.
  check<Splat>(
      WorldLabs,
      {
          {"marble_0p1_plus", "'prompt':''", "model: Marble1p0, input: Text", 126},
          {"marble_1p1_plus", "'reference_images':{'Urls':['a']},'is_panoramic':true", "", 240},
          {"marble_1p0", "'reference_images':{'Urls':['a']},'reference_video':{'Url':'v'}",
           "cannot be combined with a reference video", refused, ErrorOut},
          {"marble_1p0", "", "Invalid input: A prompt, reference image, or reference video is required"},
          {"triposplat", "", "Splat generation for model `TripoSplat` is not supported for provider WorldLabs"},
      });
  // triposplat uses the first of several images. In the strict row, `is_panoramic` set to false
  // passes, but `disable_recaption` set to false is refused, since for that option being present
  // is what counts.
  check<Splat>(
      Fal, {
               {"triposplat", "'reference_images':{'Urls':['a','b']},'prompt':'p'",
                "{'image_url':'a','output_format':'ply'}", 5},
               {"triposplat", "'is_panoramic':false,'disable_recaption':false", "'false' for field 'disable_recaption'",
                refused, ErrorOut},
               {"triposplat", "'reference_images':{'MediaFileTokens':[]}", "TripoSplat requires an input image"},
           });

  // The in-house record is built without the model's checks: the prompt is missing, the speed
  // belongs to another model, and the empty list is kept, yet the strict request gets its price of
  // 3 cents.
  check<Audio>(Zentile, {{"suno_sounds", "'audio_references':{'MediaFileTokens':[]},'speed':3",
                          "'audio_media_tokens':[]", 3, ErrorOut}});
  // Songs cost 7 cents and sounds 2 at the provider, a cent less than in-house. An empty list
  // passes even a strict request for suno_music, as `build2` drops it beforehand, but for
  // suno_remix it turns into a missing reference. If two options are unsupported, the first one
  // checked is reported, here `speed` before `image_references`.
  check<Audio>(VezeroWeb, {
                              {"suno_music", "'prompt':'p','audio_references':{'Urls':[]},'style_prompt':'s'",
                               "style_tags: Some('s'), instrumental: false", 7, ErrorOut},
                              {"suno_music", "'prompt':'p','speed':1,'image_references':{'Urls':['a']}",
                               "'1.0' for field 'speed'", refused, ErrorOut},
                              {"suno_sounds", "'prompt':'p','is_loopable':true,'musical_key':'f_minor','bpm':0",
                               "Loopable, bpm: Some(0), key: FMinor", 2},
                              {"suno_remix", "", "A prompt is required for Suno Remix"},
                              {"suno_remix", "'prompt':'p','audio_references':{'Urls':[]}", "but none was provided"},
                              {"suno_sample", "'prompt':'p','audio_references':{'Urls':['a','b']}",
                               "is required, got 2' for field 'audio_references'"},
                          });
  check<Audio>(
      VezeroWeb,
      {{"suno_remix", "'prompt':'p','audio_references':{'Urls':['a']},'keep_lyrics':true", "keep_lyrics: true", 7},
       {"suno_sample", "'prompt':'p','audio_references':{'Urls':['a']}", "instrumental: false", 7}});
  // Checks the adjustments at their edges. A rate of 46050 is as far from 44100 as from 48000 and
  // goes to the lower one, 0.5 is the least volume and is kept, and -0.5 is rounded to -1. The
  // largest 32-bit rate and a pitch of 1e300 give 48000 and 12 without overflow. An error quotes
  // the requested value, 12.5, not the rounded 13.
  check<Audio>(
      Fal, {
               {"seed_audio_1p0",
                "'prompt':'p','audio_references':{'Urls':['1','2','3','4']},'sample_rate_hz':46050,'speed':2.01,'"
                "volume':0.5,'pitch':-0.5",
                "{'prompt':'p','audio_urls':['1','2','3'],'output_format':'mp3','sample_rate':44100,'speed':2.0,'"
                "volume':0.5,'pitch':-1}",
                19},
               {"seed_audio_1p0", "'prompt':'p','pitch':1e300,'sample_rate_hz':4294967295",
                "'sample_rate':48000,'pitch':12}", 19},
               {"seed_audio_1p0", "'prompt':'p','pitch':12.5", "'12.5' for field 'pitch'", refused, ErrorOut},
               {"seed_audio_1p0", "'prompt':'p','speed':3", "'3' for field 'speed'", refused, ErrorOut},
               {"seed_audio_1p0", "'prompt':'p','audio_references':{'Urls':['a']},'image_references':{'Urls':['i']}",
                "cannot combine an image reference"},
           });
}

// Covers the step between pricing and ordering: `as_served` takes the in-house request that a
// price was quoted for and returns the one to order, with its provider, replaced values and
// resolved media.
TEST(RouterBuildTest, OrdersWhatWasPriced) {
  MediaUrls urls{{MediaFileToken("b"), "url of b"}};
  auto served = [&](std::string_view model, std::string_view options) {
    return as_served(builder_of<Video>(model, options, Zentile, PayMoreUpgrade), urls);
  };
  auto veo = served("veo_3p1",
                    "'start_frame':{'MediaFileToken':'a'},'reference_images':{'MediaFileTokens':['a','b']},'reference_"
                    "videos':{'MediaFileTokens':[]}");
  EXPECT_EQ(veo.provider, Fal);
  // A single token without an address stays a token, so the provider's builder can still refuse
  // it. In the list below, the unresolved `a` is left out and `b` is replaced.
  EXPECT_TRUE(veo.start_frame->token());
  EXPECT_EQ(*veo.reference_images->urls(), std::vector<std::string>{"url of b"});
  // An empty list becomes an absent option, so it can't be mistaken for a given reference.
  EXPECT_FALSE(veo.reference_videos);

  auto preview =
      served("preview_model", "'start_frame':{'MediaFileToken':'b'},'resolution':'four_k','video_batch_count':8");
  // The request for preview_model is served by Seedance2p0 at Vezero, with 4k lowered to 1080p and
  // 8 videos to 4.
  EXPECT_EQ(std::tuple(preview.provider, preview.model, preview.resolution, preview.video_batch_count),
            std::tuple(VezeroWeb, CommonVideoModel::Seedance2p0, CommonResolution::TenEightyP, 4));
  // `b` does have an address, but requests to Vezero keep their tokens, so it isn't replaced.
  EXPECT_TRUE(preview.start_frame->token());
  EXPECT_EQ(served("seedance_2p5_preview", "'video_batch_count':8").video_batch_count, 1);
  EXPECT_EQ(served("seedance_2p0_bpu", "'resolution':'four_k'").resolution, CommonResolution::FourK);

  const MediaFileToken b("b");
  Mesh mesh{.model = CommonMeshModel::Hunyuan3d3};
  // One token in each view shows whether `as_served` resolves all four. A view that it missed
  // would still hold a token, which fal's builder refuses.
  mesh.front_image = mesh.back_image = mesh.left_image = mesh.right_image = b;
  auto order = build2(as_served(mesh, urls)).value().debug();
  EXPECT_TRUE(order.contains(R"("back_image_url":"url of b","left_image_url":"url of b","right_image_url":"url of b")"))
      << order;

  // Given directly to fal, an empty list of images is refused for flux_pro_1p1. `as_served` has to
  // drop it, or a request that was priced in-house couldn't be ordered.
  EXPECT_TRUE(build2(as_served(
      builder_of<Image>("flux_pro_1p1", "'image_inputs':{'MediaFileTokens':[]}", Zentile, PayMoreUpgrade), urls)));
}

template <class E>
std::vector<std::optional<E>> any_or_none() {
  auto values = all_variants<E>();
  std::vector<std::optional<E>> all(values.begin(), values.end());
  all.emplace_back();
  return all;
}

// fal's client checks the body against the model's row before it parses the webhook's address. So if it complains about
// the address, the body is valid.
void expect_acceptable(const RouterResult<GenerationRequest>& request) {
  // Refused requests are skipped, so the sweeps don't claim that a combination can be built, but
  // that what is built for fal is valid.
  if (!request || request->get_provider() != Fal) return;
  auto error = request->send_request({.fal = ProviderSettings{.webhook_url = "no address"}}).error().display();
  // An ASSERT leaves just this function, so callers wrap the call in ASSERT_NO_FATAL_FAILURE to
  // stop as well.
  ASSERT_TRUE(error.contains("invalid webhook url")) << error;
}

const MediaUrls urls_of_m{{MediaFileToken("m"), "u"}};

std::vector<Video> videos_from_all_kinds_of_media() {
  const MediaFileToken m("m");
  // Seven exceeds the limit of some models, such as the 4 reference images of vidu_q3, and is
  // within that of others, such as minimax_h3.
  const MediaListRef one = std::vector{m}, several = std::vector(7, m);
  // The first entry has no media. Audio comes with an image, as minimax_h3 refuses audio without
  // an image or video.
  return {{},
          {.start_frame = m},
          {.start_frame = m, .end_frame = m},
          {.reference_images = one},
          {.reference_images = several},
          {.reference_videos = one},
          {.reference_images = one, .reference_audio = one}};
}

// Sweeps ratios and resolutions, present and absent, and checks that the replacements fit the
// rules in fal's client. ErrorOut is left out, because it refuses mismatches instead of replacing
// them.
TEST(RouterBuildTest, BuildsOnlyWhatTheModelsAccept) {
  // Images use an address instead of a token, because `as_served` gets an empty map below and
  // would leave an unresolved token out of the list.
  const MediaListRef one = std::vector<std::string>{"u"};
  for (auto ratio : any_or_none<CommonAspectRatio>())
    for (auto resolution : any_or_none<CommonResolution>())
      for (auto strategy : {PayMoreUpgrade, PayLessDowngrade}) {
        for (auto model : all_variants<CommonVideoModel>())
          for (Video video : videos_from_all_kinds_of_media()) {
            std::tie(video.model, video.aspect_ratio, video.resolution, video.request_mismatch_mitigation_strategy) =
                std::tie(model, ratio, resolution, strategy);
            ASSERT_NO_FATAL_FAILURE(expect_acceptable(build2(as_served(video, urls_of_m))));
          }
        for (auto model : all_variants<CommonImageModel>())
          for (Image image : {Image{}, Image{.image_inputs = one}}) {
            std::tie(image.model, image.aspect_ratio, image.resolution, image.request_mismatch_mitigation_strategy) =
                std::tie(model, ratio, resolution, strategy);
            ASSERT_NO_FATAL_FAILURE(expect_acceptable(build2(as_served(image, {}))));
          }
      }
}

// Fails if an order costs us more than the user pays, or so little that one of the prices must be mistyped.
template <class Builder>
void expect_plausible_price(const Builder& wanted) {
  // The provider's order is built first. If it's refused, there is nothing to compare, and the
  // in-house request needn't be valid either.
  auto order = build2(as_served(wanted, urls_of_m));
  if (!order) return;
  ASSERT_NO_FATAL_FAILURE(expect_acceptable(order));
  // `value()` demands that what can be ordered can also be quoted. A quote without a price counts
  // as 0 and so falls below the provider's cost.
  uint64_t price = build2(wanted).value().estimate_cost().cost_in_usd_cents.value_or(0);
  uint64_t cost = order->estimate_cost().cost_in_usd_cents.value();
  auto advice = [&] { return "In US cents. If this is intended, exempt the model in this test: " + order->debug(); };
  // With a price of 35 cents and a cost of 30, both limits hold, as 30 ≤ 35 ≤ 120. A price
  // mistyped as 350 would fail the second.
  ASSERT_GE(price, cost) << advice();
  ASSERT_LE(price, 4 * cost) << advice();
}

TEST(RouterBuildTest, NeverChargesLessForAVideoThanItsProvider) {
  std::vector<std::optional<uint16_t>> lengths{std::nullopt};
  // The range goes beyond what models offer at both ends: vidu_q3_turbo raises 0 to 1, and
  // wan_3p0_prime cuts longer videos to 30.
  for (uint16_t seconds = 0; seconds <= 31; ++seconds) lengths.emplace_back(seconds);
  for (auto model : all_variants<CommonVideoModel>())
    for (auto resolution : any_or_none<CommonResolution>())
      for (auto seconds : lengths)
        for (Video video : videos_from_all_kinds_of_media()) {
          std::tie(video.model, video.resolution, video.duration_seconds) = std::tie(model, resolution, seconds);
          // Large enough to be cut for some models: seedance_2p5_preview is served with 1. If the
          // price and the order applied different limits, the comparison could show it.
          video.video_batch_count = 8;
          ASSERT_NO_FATAL_FAILURE(expect_plausible_price(video));
        }
}

// Replaces each request with copies that have different values of one option.
template <class Builder, class Value>
void vary(std::vector<Builder>& requests, std::optional<Value> Builder::* option,
          const std::vector<std::optional<Value>>& values = any_or_none<Value>()) {
  // Collects the product of requests and values: 5 requests and 2 values give 10, and repeated
  // calls multiply further. A new vector is needed because `requests` is read again for each
  // value.
  std::vector<Builder> varied;
  for (const auto& value : values)
    for (Builder request : requests) {
      request.*option = value;
      varied.push_back(std::move(request));
    }
  requests = std::move(varied);
}

// Tries each request with each model. Combinations that the provider refuses pass without a
// comparison, so one set of requests can serve dissimilar models.
template <class Builder>
void expect_plausible_prices(const std::vector<Builder>& requests,
                             const std::set<decltype(Builder::model)>& with_unusual_price = {}) {
  for (auto model : all_variants<decltype(Builder::model)>())
    for (Builder request : requests) {
      request.model = model;
      // Exempts the model from both price limits and also from the check of the body in
      // `expect_plausible_price`.
      if (with_unusual_price.contains(model)) continue;
      ASSERT_NO_FATAL_FAILURE(expect_plausible_price(request));
    }
}

TEST(RouterBuildTest, NeverChargesLessForOtherMediaThanTheirProviders) {
  const MediaFileToken m("m");
  const MediaListRef one = std::vector{m}, several = std::vector(3, m);
  const std::vector<std::optional<bool>> yes_no_or_none{true, false, std::nullopt};

  std::vector<Image> images{{}, {.image_inputs = one}, {.image_inputs = several}};
  vary(images, &Image::aspect_ratio);
  vary(images, &Image::resolution);
  vary(images, &Image::quality);
  // With a batch of four, a price that isn't multiplied by the count would fall below the
  // provider's cost.
  vary(images, &Image::image_batch_count, {1, 4});
  expect_plausible_prices(images, {CommonImageModel::Flux1Dev, CommonImageModel::Flux1Schnell});

  // The entries supply what different models demand: sketch-to-3D needs a prompt along with its
  // image, and the part model needs an input mesh.
  std::vector<Mesh> meshes{{.prompt = "p"},
                           {.front_image = m},
                           {.prompt = "p", .front_image = m},
                           {.front_image = m, .back_image = m},
                           {.input_mesh = m}};
  // Without the enumerations, the entries, face counts and two flags come to 5 × 2 × 3 × 3 = 90
  // requests per model, and each enumeration multiplies that by its size plus one.
  vary(meshes, &Mesh::face_count, {std::nullopt, 9});
  vary(meshes, &Mesh::polygon_type);
  vary(meshes, &Mesh::enable_pbr, yes_no_or_none);
  vary(meshes, &Mesh::enable_texture, yes_no_or_none);
  vary(meshes, &Mesh::texture_quality);
  vary(meshes, &Mesh::geometry_quality);
  vary(meshes, &Mesh::mesh_output_type);
  expect_plausible_prices(meshes);

  expect_plausible_prices<Splat>({{.prompt = "p"},
                                  {.reference_images = one},
                                  {.reference_images = one, .is_panoramic = true},
                                  {.reference_images = several},
                                  {.reference_video = m}});
  // The provider's builders all demand a prompt. The second entry is there for suno_remix and
  // suno_sample, which are built with exactly one reference.
  expect_plausible_prices<Audio>({{.prompt = "p"}, {.prompt = "p", .audio_references = one}});
}

}  // namespace
