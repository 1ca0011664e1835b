#include <gtest/gtest.h>

#include "service/web/lumora_web/testing/test_server.h"

namespace {

// Returns the price, "free", or the status and the error.
std::string answer_to(TestServer& server, std::string_view kind, std::string_view request) {
  auto response = server.ask("POST", fmt::format("/v1/generate/cost_estimate/{}", kind), {}, std::string(request));
  struct Reply {
    bool success;
    std::optional<uint64_t> cost_in_credits, cost_in_usd_cents;
    std::optional<bool> is_free;
    std::optional<std::string> error_type, error_message;
  };
  auto reply = json::read<Reply>(response.body);
  if (!reply) return fmt::format("{} {}", response.status, response.body);
  if (!reply->success) return fmt::format("{} {}: {}", response.status, *reply->error_type, *reply->error_message);
  EXPECT_EQ(reply->cost_in_credits, reply->cost_in_usd_cents);
  return *reply->is_free ? "free" : fmt::format("{}", reply->cost_in_credits.value());
}

struct Case {
  std::string_view model, options, answer;
};

TEST(EstimateCostTest, ReturnsWhatWouldBeCharged) {
  TestServer server;

  static constexpr Case images[] = {
      {"flux_1_dev", "", "2"},
      {"flux_1_dev", R"("image_batch_count":3)", "6"},
      {"flux_1_schnell", "", "free"},
      {"midjourney_8", R"("image_batch_count":3)", "19"},
      {"midjourney_8", R"("image_batch_count":6)", "25"},
      {"seedream_5p0_pro", R"("image_batch_count":9,"resolution":"two_k")", "96"},
      {"nano_banana_2", R"("resolution":"half_k")", "6"},
      {"nano_banana_pro", R"("resolution":"four_k","image_batch_count":2)", "60"},
      {"gpt_image_1", R"("aspect_ratio":"tall_nine_by_sixteen","quality":"medium","image_batch_count":2)", "14"},
      {"gpt_image_1p5", R"("aspect_ratio":"wide","quality":"medium")", "5"},
      {"gpt_image_1p5", R"("aspect_ratio":"tall","quality":"medium")", "6"},
      {"gpt_image_2", R"("aspect_ratio":"tall_nine_by_sixteen","image_batch_count":2)", "32"},
      {"gpt_image_2p5_flare", "", "4"},
      {"gpt_image_2p5_flare", R"("aspect_ratio":"auto","quality":"auto")", "12"},
      {"gpt_image_2p5_sunburst", R"("aspect_ratio":"square","resolution":"four_k","quality":"max")", "55"},
      {"nano_banana", R"("image_batch_count":0)", "400 invalid_input: Client error: Cannot request zero generations"},
      {"qwen_edit_2511_angles", "",
       "400 invalid_input: Client error: Model does not support 'Angle models require exactly one input image' for "
       "field 'image_inputs'"},
      {"grok_imagine_image", "",
       "400 invalid_input: Unsupported provider/model (for new API during migration): Image generation for model "
       "`GrokImagineImage` is not supported for provider Zentile"},
  };
  static constexpr Case videos[] = {
      {"kling_1p6_pro", "", "57"},
      {"kling_1p6_pro", R"("duration_seconds":7)", "57"},
      {"kling_1p6_pro", R"("duration_seconds":10)", "113"},
      {"kling_2p6_pro", R"("duration_seconds":10,"generate_audio":false)", "81"},
      {"kling_3p0_pro", "", "194"},
      {"kling_3p0_pro", R"("generate_audio":false)", "129"},
      {"kling_3p0_standard", "", "145"},
      {"sora_2_pro", "", "230"},
      {"sora_2_pro", R"("resolution":"seven_twenty_p")", "138"},
      {"minimax_h3", R"("resolution":"ten_eighty_p","duration_seconds":6)", "180"},
      {"wan_3p0", "", "49"},
      {"wan_3p0_prime", "", "94"},
      {"happy_horse_1p0", "", "85"},
      {"happy_horse_1p0", R"("resolution":"ten_eighty_p")", "171"},
      {"grok_imagine_video", R"("video_batch_count":4)", "73"},  // it always makes one
      {"grok_imagine_video_1p5", "", "118"},
      {"grok_imagine_video_1p5", R"("duration_seconds":2)", "30"},
      {"seedance_1p0_lite", "", "19"},
      {"seedance_1p0_lite", R"("resolution":"four_eighty_p")", "10"},
      {"seedance_1p0_lite", R"("resolution":"ten_eighty_p","duration_seconds":10)", "116"},
      {"seedance_1p5_pro", "", "30"},
      {"seedance_1p5_pro", R"("generate_audio":false)", "15"},
      {"seedance_1p5_pro", R"("resolution":"ten_eighty_p","duration_seconds":12)", "202"},
      {"seedance_2p0", "", "93"},
      {"seedance_2p0", R"("resolution":"four_k")", "463"},
      {"seedance_2p0_bpu", R"("resolution":"four_k","video_batch_count":2)", "950"},
      {"seedance_2p5", "", "134"},
      {"seedance_2p5_preview", R"("video_batch_count":4)", "214"},
      {"veo_2", R"("duration_seconds":7)", "385"},
      {"veo_3", R"("generate_audio":false)", "192"},
      {"veo_3", R"("duration_seconds":5)", "288"},
      {"veo_3p1", R"("duration_seconds":7,"resolution":"four_k")", "576"},
      {"vidu_q3", "", "82"},
      {"grok_video", "",
       "400 invalid_input: Unsupported provider/model (for new API during migration): Video generation for model "
       "`GrokVideo` is not supported for provider Zentile"},
      {"seedance_2p0_u", "", "400 invalid_input: Model is not supported: Seedance2p0Ultra"},
  };
  // Some models make videos of other lengths from these media.
  static constexpr Case from_images[] = {
      {"veo_3p1", "", "384"},
      {"veo_3p1", R"("duration_seconds":4)", "384"},
      {"veo_3p1_fast", R"("duration_seconds":6,"generate_audio":false)", "88"},
      {"veo_3p1_lite", R"("duration_seconds":4)", "23"},
      {"grok_imagine_video", R"("duration_seconds":15)", "91"},
      {"grok_imagine_video", R"("duration_seconds":3)", "28"},
      {"veo_3", R"("duration_seconds":5)", "288"},
  };
  static constexpr Case from_both_frames[] = {
      {"veo_3p1", R"("duration_seconds":4)", "192"},
      {"veo_3p1_lite", R"("duration_seconds":4)", "46"},
      {"grok_imagine_video", R"("duration_seconds":15)", "137"},
  };
  static constexpr Case splats[] = {
      {"marble_0p1_mini", "", "18"},
      {"marble_0p1_plus", R"("has_reference_image":true)", "126"},
      {"triposplat", "", "400 invalid_input: model TripoSplat is not supported by this endpoint"},
  };

  auto check = [&](std::string_view kind, std::string_view mode, std::span<const Case> cases) {
    for (const auto& [model, options, expected] : cases) {
      auto request = fmt::format(R"({{"model":"{}","provider":"zentile"{}{}{}}})", model, mode,
                                 options.empty() ? "" : ",", options);
      EXPECT_EQ(answer_to(server, kind, request), expected) << request;
    }
  };
  check("image", R"(,"generation_mode":{"count":2,"type":"image_edit"})", images);
  check("video", R"(,"generation_mode":{"type":"text_to_video","count":"any"})", videos);
  check("video", R"(,"generation_mode":{"count":2,"type":"reference_image_to_video"})", from_images);
  check("video", R"(,"generation_mode":["start_and_end_frame_to_video"])", from_both_frames);
  check("splat", "", splats);
}

TEST(EstimateCostTest, RejectsOtherProvidersAndInvalidModes) {
  TestServer server;
  EXPECT_EQ(
      answer_to(server, "video",
                R"({"model":"seedance_2p0_u","provider":"fal","generation_mode":["reference_image_to_video",2]})"),
      "400 invalid_provider_for_model: RouterProvider 'fal' is not supported for model 'Seedance2p0Ultra'");

  static constexpr std::pair<std::string_view, std::string_view> modes[] = {
      {"null", "invalid type: null, expected internally tagged enum GenerationMode"},
      {"{}", "missing field `type`"},
      {R"({"type":7})", "invalid type: integer `7`, expected variant identifier"},
      {R"({"type":"text_to_video"})", "unknown variant `text_to_video`, expected `text_to_image` or `image_edit`"},
      {R"({"type":"image_edit"})", "missing field `count`"},
      {R"({"type":"image_edit","count":4294967296})", "invalid value: integer `4294967296`, expected u32"},
      {R"(["image_edit"])", "invalid length 0, expected struct variant GenerationMode::ImageEdit with 1 element"},
  };
  for (auto [mode, fault] : modes)
    EXPECT_TRUE(answer_to(server, "image",
                          fmt::format(R"({{"model":"nano_banana","provider":"zentile","generation_mode":{}}})", mode))
                    .contains(fault))
        << mode;
}

}  // namespace
