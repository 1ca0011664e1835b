#include <gmock/gmock.h>

#include <regex>

#include "lib/random/random.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/rows_as_text.h"
#include "tests/testing/stand_in.h"

namespace {

using testing::AnyOf, testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::SizeIs;

struct Reply {
  bool success;
  std::string inference_job_token;
};

// The endpoints that accept orders without a login, and the models at fal that they use.
const std::map<std::string_view, std::string_view> free_for_visitors{
    {"image/edit/seededit_3", "fal-ai/bytedance/seededit/v3/edit-image"},
    {"image/inpaint/flux_pro_1", "fal-ai/flux-pro/v1/fill"},
    {"image/inpaint/flux_dev_juggernaut", "rundiffusion-fal/juggernaut-flux-lora/inpainting"},
    {"image/remove_background", "fal-ai/imageutils/rembg"},
    {"object/hunyuan_2.0_image_to_3d", "fal-ai/hunyuan3d/v2"},
    {"object/hunyuan_2.1_image_to_3d", "fal-ai/hunyuan3d-v21"},
    {"object/multi_function/hunyuan3d_v3", "fal-ai/hunyuan3d-v3/image-to-3d"},
};

// Holds a complete environment for one test. GoogleTest makes a new fixture for each test, and the
// tests rely on that: many compare whole tables or the exact balance.
class GenerateTest : public testing::Test {
 protected:
  GenerateTest() {
    server.state->fal.base_url = fal.url();
    // The blanks around the key are deliberate. The cases for gpt_image_1 expect "our key" in the
    // input, so they fail if the key is passed on untrimmed.
    server.state->openai_api_key = " our key\n";
    for (auto name : {"fox", "owl"}) insert_media(name, "png");
    // A video, for the cases in which an endpoint that needs an image must refuse the file.
    insert_media("clip", "mp4");
    // Exists in the table but is marked as deleted, so an order that uses it must fail just as if
    // the file were missing.
    make_media_file(server.db, {{"user_deleted_at", "2024-01-01"}}, MediaFileToken("m_deleted"));
    // Enough for every test here. The table of accepted orders costs 3,388 credits in total, and
    // the 200 simultaneous orders cost 3,000.
    make_wallet(server.db, ann, 10'000);
  }

  // One name yields all that the tests refer to: "fox" has the token "m_fox" and a URL that ends
  // in "/fox.png", from which the regular expressions get the name back.
  void insert_media(std::string name, std::string type) {
    server.db.insert("media_files", {{"token", "m_" + name},
                                     {"media_class", type == "png" ? "image" : "video"},
                                     {"media_type", type},
                                     {"origin_category", "upload"},
                                     {"origin_product_category", "unknown"},
                                     {"creator_set_visibility", "public"},
                                     {"public_bucket_directory_hash", name},
                                     {"maybe_public_bucket_extension", "." + type}});
  }

  // `fields` follow the idempotency token, for example: ,"prompt":"a fox"
  http::Response ask(std::string_view path, std::string_view fields, http::Headers headers,
                     std::string token = generate_random_uuid()) {
    // Doubled braces are literal ones in a format string. `fields` must be empty or begin with a
    // comma, or the body isn't valid JSON. Without an explicit `token` each call is a new order; a
    // test that wants to repeat an order passes the same token twice.
    return server.ask("POST", fmt::format("/v1/generate/{}", path), std::move(headers),
                      fmt::format(R"({{"uuid_idempotency_token":"{}"{}}})", token, fields));
  }

  // Builds the answer that `submit` takes for success. For "fal_1" the body is
  // {"request_id":"fal_1"}.
  static http::Response accepted(std::string_view id) { return {.body = fmt::format(R"({{"request_id":"{}"}})", id)}; }

  // Derives the expected product category and inference category from the path, joined by a blank
  // as `rows` would show them. Background removal also has a path that starts with "image", so it
  // must be recognized before the default for images applies.
  static std::string_view categories(std::string_view path) {
    return path.starts_with("video")    ? "fal_video video_generation"
           : path.starts_with("object") ? "fal_object object_generation"
           : path.contains("remove")    ? "fal_bg_removal background_removal"
                                        : "fal_image image_generation";
  }

  // Returns the rows as text, with a dash for NULL.
  std::vector<std::string> rows(std::string_view columns, std::string_view table) {
    return rows_with_nulls(server.db, columns, table);
  }
  // The query names no user, which works because the fixture makes only one wallet.
  uint64_t balance() { return must(Transactor(server.db).fetch_one<uint64_t>("SELECT banked_credits FROM wallets")); }

  // The order of these members matters, since they are initialized from top to bottom: `ann` is
  // inserted into the database of `server`, and `signed_in` needs both. The constructor's body
  // runs after them and uses all of it.
  StandIn fal;
  TestServer server;
  UserToken ann = make_user(server.db);
  http::Headers signed_in = server.signed_in(ann);
};

// Each case is one order, looked at from several sides: the request that fal received, the price,
// the job's row, and the prompt with its context items. Afterwards the same order is sent again in
// ways that must fail.
TEST_F(GenerateTest, SendsTheClientsChoicesToFalAndChargesForThem) {
  // URLs of media are shortened to the file's name.
  struct {
    // `fal_model` shows which mode was picked, and `fal_input` how the choices were translated.
    // The input is compared as text, so the order of its keys and the form of its numbers count
    // too: a `horizontal_angle` of -90 has to arrive as 270.0.
    std::string_view path, fields, fal_model, fal_input;
    // What the wallet must lose, or 0 for a free model. One image from nano_banana_pro at 1K costs
    // 15, while four at 4K cost 120, which is 30 each. For nano_banana the resolution is accepted
    // but has no effect, so four images cost 4 each, or 16.
    uint64_t credits;
    // Shows what the client chose, which can differ from what was sent: nano_banana_pro without
    // images turns "auto" into "1:1" for fal but records auto. A dash at the end means that no
    // prompt was recorded, and a blank at the end that an empty one was. The whole string is empty
    // for a model that records no prompt row.
    std::string prompt;  // model, mode, aspect ratio, resolution, images, sound, seconds, text
    // The prompt's media, each with its role. It is empty by default because some endpoints, such
    // as the one for kling_1.6_pro, use images without recording them as context.
    std::vector<std::string> context = {};
  } cases[] = {
      {"image/multi_function/nano_banana", R"(,"prompt":"a fox","resolution":"four_k","num_images":"four")",
       "fal-ai/gemini-25-flash-image",
       R"({"prompt":"a fox","num_images":4,"output_format":"png","aspect_ratio":"1:1"})", 16,
       "nano_banana text - - 4 - - a fox"},
      {"image/multi_function/nano_banana",
       R"(,"prompt":" a fox ","image_media_tokens":["m_owl","m_fox"])",
       "fal-ai/gemini-25-flash-image/edit",
       R"({"prompt":" a fox ","image_urls":["owl","fox"],"num_images":1,"output_format":"png","aspect_ratio":"1:1"})",
       4,
       "nano_banana edit - - - - -  a fox ",
       {"m_owl imgref", "m_fox imgref"}},
      {"image/multi_function/nano_banana_2", R"(,"prompt":"a fox","resolution":"half_k","num_images":"three")",
       "fal-ai/nano-banana-2",
       R"({"prompt":"a fox","aspect_ratio":"1:1","resolution":"0.5K","num_images":3,"safety_tolerance":"6",)"
       R"("output_format":"png"})",
       24, "nano_banana_2 text - - 3 - - a fox"},
      {"image/multi_function/nano_banana_2",
       R"(,"prompt":"a fox","image_media_tokens":["m_fox"],"resolution":"two_k","aspect_ratio":"auto")",
       "fal-ai/nano-banana-2/edit",
       R"({"prompt":"a fox","image_urls":["fox"],"aspect_ratio":"auto","resolution":"2K","num_images":1,)"
       R"("output_format":"png","safety_tolerance":"6"})",
       15,
       "nano_banana_2 edit auto two_k - - - a fox",
       {"m_fox imgref"}},
      {"image/multi_function/nano_banana_pro", R"(,"prompt":"a fox","image_media_tokens":[],"aspect_ratio":"auto")",
       "fal-ai/nano-banana-pro",
       R"({"prompt":"a fox","aspect_ratio":"1:1","resolution":"1K","num_images":1,"output_format":"png"})", 15,
       "nano_banana_pro text auto - - - - a fox"},
      {"image/multi_function/nano_banana_pro",
       R"(,"prompt":"a fox","num_images":"four","resolution":"four_k","aspect_ratio":"twenty_one_by_nine")",
       "fal-ai/nano-banana-pro",
       R"({"prompt":"a fox","aspect_ratio":"21:9","resolution":"4K","num_images":4,"output_format":"png"})", 120,
       "nano_banana_pro text wide_twenty_one_by_nine four_k 4 - - a fox"},

      {"video/multi_function/veo_3p1_fast",
       R"(,"prompt":"a fox","aspect_ratio":"auto","negative_prompt":"rain","seed":42,"enhance_prompt":false,"auto_fix":false)",
       "fal-ai/veo3.1/fast",
       R"({"prompt":"a fox","aspect_ratio":"16:9","duration":"6s","negative_prompt":"rain","enhance_prompt":true,)"
       R"("auto_fix":true,"resolution":"1080p","generate_audio":true})",
       90, "veo_3p1_fast text auto - - 1 - a fox"},
      {"video/multi_function/veo_3p1_fast",
       R"(,"start_frame_image_media_token":"m_fox","duration":"eight_seconds","aspect_ratio":"auto",)"
       R"("resolution":"seven_twenty_p","generate_audio":false)",
       "fal-ai/veo3.1/fast/image-to-video",
       R"({"prompt":"","image_url":"fox","generate_audio":false,"duration":"8s","aspect_ratio":"auto",)"
       R"("resolution":"720p"})",
       80,
       "veo_3p1_fast keyframe auto - - 0 8 -",
       {"m_fox vid_start_frame"}},
      {"video/multi_function/veo_3p1_fast",
       R"(,"end_frame_image_media_token":"m_owl","start_frame_image_media_token":"m_fox","negative_prompt":"rain",)"
       R"("duration":"four_seconds","aspect_ratio":"nine_by_sixteen")",
       "fal-ai/veo3.1/fast/first-last-frame-to-video",
       R"({"prompt":"","first_frame_url":"fox","last_frame_url":"owl","generate_audio":true,"duration":"4s",)"
       R"("aspect_ratio":"9:16","resolution":"1080p"})",
       60,
       "veo_3p1_fast keyframe tall_nine_by_sixteen - - 1 4 -",
       {"m_fox vid_start_frame", "m_owl vid_end_frame"}},

      {"video/kling_1.6_pro_image_to_video",
       R"(,"media_file_token":"m_fox","end_frame_image_media_token":"m_owl","prompt":" run ")",
       "fal-ai/kling-video/v1.6/pro/image-to-video",
       R"({"image_url":"fox","tail_image_url":"owl","prompt":"run","aspect_ratio":"16:9","duration":"5"})", 48,
       "kling_1p6_pro keyframe - - - - - run"},
      {"video/kling_2.1_pro_image_to_video",
       R"(,"media_file_token":"m_fox","aspect_ratio":"square","duration":"ten_seconds")",
       "fal-ai/kling-video/v2.1/pro/image-to-video",
       R"({"image_url":"fox","prompt":"","aspect_ratio":"1:1","duration":"10"})", 90,
       "kling_2p1_pro keyframe square - - - 10 "},
      {"video/kling_2.1_master_image_to_video", R"(,"media_file_token":"m_fox","end_frame_image_media_token":"m_owl")",
       "fal-ai/kling-video/v2.1/master/image-to-video",
       R"({"image_url":"fox","prompt":"","aspect_ratio":"16:9","duration":"5"})", 140,
       "kling_2p1_master keyframe - - - - - "},

      {"video/multi_function/veo_3p1", R"(,"duration":"eight_seconds")", "fal-ai/veo3.1",
       R"({"prompt":"","aspect_ratio":"16:9","duration":"8s","enhance_prompt":true,"auto_fix":true,)"
       R"("resolution":"1080p","generate_audio":true})",
       320, "veo_3p1 text - - - 1 8 -"},
      {"video/veo_3_image_to_video",
       R"(,"media_file_token":"m_fox","aspect_ratio":"square","resolution":"seven_twenty_p")",
       "fal-ai/veo3/image-to-video",
       R"({"image_url":"fox","prompt":"","aspect_ratio":"auto","resolution":"720p","duration":"8s",)"
       R"("generate_audio":false})",
       160, "veo_3 keyframe square - - 0 - "},
      {"video/veo_3_fast_image_to_video", R"(,"media_file_token":"m_fox","generate_audio":true)",
       "fal-ai/veo3/fast/image-to-video",
       R"({"image_url":"fox","prompt":"","aspect_ratio":"auto","duration":"8s","generate_audio":true})", 120,
       "veo_3_fast keyframe - - - 1 - "},
      {"video/veo_2_image_to_video",
       R"(,"media_file_token":"m_fox","aspect_ratio":"auto_prefer_portrait","duration":"eight_seconds")",
       "fal-ai/veo2/image-to-video", R"({"image_url":"fox","prompt":"","duration":"8s"})", 400,
       "veo_2 keyframe - - - - 8 "},

      {"video/multi_function/kling_3p0_pro", "", "fal-ai/kling-video/v3/pro/text-to-video",
       R"({"prompt":"","aspect_ratio":"1:1","generate_audio":true,"duration":"5"})", 168,
       "kling_3p0_pro text - - - 1 - -"},
      {"video/multi_function/kling_3p0_standard",
       R"(,"image_media_token":"m_fox","end_image_media_token":"m_owl","generate_audio":false,)"
       R"("duration":"fifteen_seconds")",
       "fal-ai/kling-video/v3/standard/image-to-video",
       R"({"prompt":"","start_image_url":"fox","end_image_url":"owl","generate_audio":false,"duration":"15"})",
       252,
       "kling_3p0_standard keyframe - - - 0 15 -",
       {"m_fox vid_start_frame", "m_owl vid_end_frame"}},
      {"video/multi_function/kling_2p6_pro", R"(,"duration":"ten_seconds")",
       "fal-ai/kling-video/v2.6/pro/text-to-video", R"({"prompt":"","aspect_ratio":"1:1","duration":"10"})", 140,
       "kling_2p6_pro text - - - - 10 -"},
      {"video/multi_function/kling_2p6_pro",
       R"(,"start_frame_image_media_token":"m_fox","generate_audio":false,"negative_prompt":"rain")",
       "fal-ai/kling-video/v2.6/pro/image-to-video",
       R"({"prompt":"","start_image_url":"fox","duration":"5","negative_prompt":"rain","generate_audio":false})",
       35,
       "kling_2p6_pro keyframe - - - 0 - -",
       {"m_fox vid_start_frame"}},
      {"video/multi_function/kling_2p5_turbo_pro",
       R"(,"start_frame_image_media_token":"m_fox","end_frame_image_media_token":"m_owl","duration":"ten_seconds",)"
       R"("aspect_ratio":"sixteen_by_nine")",
       "fal-ai/kling-video/v2.5-turbo/pro/image-to-video",
       R"({"prompt":"","image_url":"fox","duration":"10","tail_image_url":"owl"})",
       70,
       "kling_2p5_turbo_pro keyframe wide_sixteen_by_nine - - - 10 -",
       {"m_fox vid_start_frame", "m_owl vid_end_frame"}},

      {"video/multi_function/seedance_1p5_pro",
       R"(,"aspect_ratio":"auto","end_frame_image_media_token":"m_owl")",
       "fal-ai/bytedance/seedance/v1.5/pro/text-to-video",
       R"({"prompt":"","resolution":"720p","aspect_ratio":"16:9","duration":"5","enable_safety_checker":false,)"
       R"("generate_audio":true})",
       26,
       "seedance_1p5_pro text auto - - 1 - -",
       {"m_owl vid_end_frame"}},
      {"video/multi_function/seedance_1p5_pro",
       R"(,"aspect_ratio":"auto","start_frame_image_media_token":"m_fox","duration":"twelve_seconds",)"
       R"("resolution":"ten_eighty_p","generate_audio":false)",
       "fal-ai/bytedance/seedance/v1.5/pro/image-to-video",
       R"({"prompt":"","image_url":"fox","resolution":"1080p","aspect_ratio":"auto","duration":"12",)"
       R"("enable_safety_checker":false,"generate_audio":false})",
       88,
       "seedance_1p5_pro keyframe auto - - 0 12 -",
       {"m_fox vid_start_frame"}},
      {"video/seedance_1.0_pro_image_to_video", R"(,"media_file_token":"m_fox","resolution":"ten_eighty_p")",
       "fal-ai/bytedance/seedance/v1/pro/image-to-video",
       R"({"image_url":"fox","prompt":"","duration":"5","resolution":"1080p","enable_safety_checker":false})", 62,
       "seedance_1p0_pro keyframe - - - - - "},
      {"video/seedance_1.0_lite_image_to_video",
       R"(,"media_file_token":"m_fox","end_frame_image_media_token":"m_owl","duration":"ten_seconds",)"
       R"("aspect_ratio":"square")",
       "fal-ai/bytedance/seedance/v1/lite/image-to-video",
       R"({"image_url":"fox","end_image_url":"owl","prompt":"","duration":"10","resolution":"720p",)"
       R"("aspect_ratio":"1:1","seed":-1,"enable_safety_checker":false})",
       49, "seedance_1p0_lite keyframe square - - - 10 "},

      {"video/multi_function/sora_2", R"(,"prompt":"a fox","resolution":"auto","aspect_ratio":"auto")",
       "fal-ai/sora-2/text-to-video",
       R"({"prompt":"a fox","resolution":"720p","aspect_ratio":"16:9","duration":8,"delete_video":false})", 80,
       "sora_2 text auto - - - - a fox"},
      {"video/multi_function/sora_2_pro", R"(,"prompt":"a fox","resolution":"auto")", "fal-ai/sora-2/text-to-video/pro",
       R"({"prompt":"a fox","resolution":"1080p","aspect_ratio":"16:9","duration":8,"delete_video":false})", 400,
       "sora_2_pro text - - - - - a fox"},
      {"video/multi_function/sora_2_pro",
       R"(,"prompt":"a fox","image_media_token":"m_fox","resolution":"auto","aspect_ratio":"auto","duration":"four_seconds")",
       "fal-ai/sora-2/image-to-video/pro",
       R"({"prompt":"a fox","image_url":"fox","resolution":"auto","aspect_ratio":"auto","duration":4,"delete_video":false})",
       120,
       "sora_2_pro keyframe auto - - - 4 a fox",
       {"m_fox vid_start_frame"}},

      {"image/multi_function/bytedance_seedream_4", R"(,"max_images":"four")",
       "fal-ai/bytedance/seedream/v4/text-to-image",
       R"({"prompt":"","image_size":"square_hd","num_images":1,"enhance_prompt_mode":"standard",)"
       R"("enable_safety_checker":false})",
       3, "seedream_4 text - - - - - -"},
      {"image/multi_function/bytedance_seedream_4p5",
       R"(,"image_media_tokens":["m_fox"],"image_size":"portrait_sixteen_nine","num_images":"four")",
       "fal-ai/bytedance/seedream/v4.5/edit",
       R"({"prompt":"","image_urls":["fox"],"image_size":"portrait_16_9","num_images":4,)"
       R"("enable_safety_checker":false})",
       16,
       "seedream_4p5 edit tall_nine_by_sixteen - 4 - - -",
       {"m_fox imgref"}},
      {"image/multi_function/bytedance_seedream_5_lite", R"(,"image_size":"auto3k")",
       "fal-ai/bytedance/seedream/v5/lite/text-to-image",
       R"({"prompt":"","image_size":"auto_3K","num_images":1,"enable_safety_checker":false})", 4,
       "seedream_5_lite text auto three_k - - - -"},

      {"image/multi_function/gpt_image_1p5", R"(,"prompt":"a fox","mask_image_token":"m_owl")", "fal-ai/gpt-image-1.5",
       R"({"prompt":"a fox","image_size":"1024x1024","background":"auto","quality":"high","num_images":1,)"
       R"("output_format":"png"})",
       13, "gpt_image_1p5 text - - - - - a fox"},
      {"image/multi_function/gpt_image_1p5",
       R"(,"prompt":"a fox","image_media_tokens":["m_fox"],"mask_image_token":"m_owl","image_size":"wide","num_images":"four",)"
       R"("output_format":"webp")",
       "fal-ai/gpt-image-1.5/edit",
       R"({"prompt":"a fox","image_urls":["fox"],"mask_image_url":"owl","image_size":"1536x1024","background":"auto",)"
       R"("quality":"high","input_fidelity":"high","num_images":4,"output_format":"png"})",
       80,
       "gpt_image_1p5 edit wide_sixteen_by_nine - 4 - - a fox",
       {"m_fox imgref"}},
      {"image/multi_function/gpt_image_1p5", R"(,"prompt":"a fox","image_media_tokens":[],"quality":"low")",
       "fal-ai/gpt-image-1.5/edit",
       R"({"prompt":"a fox","image_urls":[],"image_size":"1024x1024","background":"auto","quality":"low",)"
       R"("input_fidelity":"high","num_images":1,"output_format":"png"})",
       1, "gpt_image_1p5 edit - - - - - a fox"},
      {"image/gpt_image_1_text_to_image", R"(,"image_quality":"low","num_images":"four")",
       "fal-ai/gpt-image-1/text-to-image/byok",
       R"({"prompt":"","image_size":"1024x1024","num_images":4,"quality":"low","openai_api_key":"our key"})", 4,
       "gpt_image_1 text - - 4 - - -"},
      {"image/edit/gpt_image_1",
       R"(,"image_media_tokens":["m_owl","m_fox"],"image_size":"vertical")",
       "fal-ai/gpt-image-1/edit-image/byok",
       R"({"prompt":"","image_urls":["owl","fox"],"image_size":"1024x1536","num_images":1,"quality":"high",)"
       R"("openai_api_key":"our key"})",
       17,
       "gpt_image_1 edit tall_nine_by_sixteen - - - - -",
       {"m_owl imgref", "m_fox imgref"}},

      {"image/flux_1_dev_text_to_image", "", "fal-ai/flux/dev",
       R"({"prompt":"","image_size":"square","num_images":1,"enable_safety_checker":false})", 0,
       "flux_1_dev text auto - - - - -"},
      {"image/flux_1_schnell_text_to_image", R"(,"aspect_ratio":"portrait_three_by_four","num_images":"two")",
       "fal-ai/flux/schnell",
       R"({"prompt":"","image_size":"portrait_4_3","num_images":2,"enable_safety_checker":false})", 0,
       "flux_1_schnell text tall_three_by_four - 2 - - -"},
      {"image/flux_pro_1.1_text_to_image", "", "fal-ai/flux-pro/v1.1",
       R"({"prompt":"","image_size":"landscape_16_9","num_images":1,"enable_safety_checker":false,)"
       R"("safety_tolerance":"5","output_format":"png"})",
       4, "flux_pro_1p1 text - - - - - -"},
      {"image/flux_pro_1.1_ultra_text_to_image", R"(,"aspect_ratio":"portrait_nine_by_twenty_one","num_images":"four")",
       "fal-ai/flux-pro/v1.1-ultra",
       R"({"prompt":"","aspect_ratio":"9:21","num_images":4,"raw":true,"enable_safety_checker":false,)"
       R"("safety_tolerance":"5","output_format":"png"})",
       24, "flux_pro_1p1_ultra text tall_nine_by_twenty_one - 4 - - -"},
      {"image/inpaint/flux_pro_1",
       R"(,"image_media_token":"m_fox","mask_media_token":"m_owl")",
       "fal-ai/flux-pro/v1/fill",
       R"({"prompt":"","image_url":"fox","mask_url":"owl","num_images":1,"safety_tolerance":"5",)"
       R"("output_format":"png"})",
       0,
       "flux_pro_1 inpaint - - - - - -",
       {"m_fox imgsrc", "m_owl imgmask"}},
      {"image/inpaint/flux_dev_juggernaut",
       R"(,"image_media_token":"m_fox","mask_media_token":"m_owl")",
       "rundiffusion-fal/juggernaut-flux-lora/inpainting",
       R"({"prompt":"","image_url":"fox","mask_url":"owl","num_images":1,"output_format":"png"})",
       0,
       "flux_dev_juggernaut inpaint - - - - - -",
       {"m_fox imgsrc", "m_owl imgmask"}},

      {"image/edit/qwen",
       R"(,"image_media_token":"m_fox","acceleration":"High","negative_prompt":"rain","num_images":"four")",
       "fal-ai/qwen-image-edit",
       R"({"prompt":"","image_url":"fox","num_images":4,"output_format":"png","negative_prompt":"rain",)"
       R"("acceleration":"high"})",
       12,
       "qwen edit - - 4 - - -",
       {"m_fox imgsrc"}},
      {"image/edit/flux_pro_kontext_max",
       R"(,"image_media_token":"m_fox")",
       "fal-ai/flux-pro/kontext/max",
       R"({"prompt":"","image_url":"fox","num_images":1,"output_format":"png","safety_tolerance":"5"})",
       0,
       "flux_pro_kontext_max edit - - - - - -",
       {"m_fox imgsrc"}},
      {"image/edit/seededit_3",
       R"(,"image_media_token":"m_fox","num_images":"four")",
       "fal-ai/bytedance/seededit/v3/edit-image",
       R"({"prompt":"","image_url":"fox"})",
       0,
       "seededit_3 edit - - - - - -",
       {"m_fox imgsrc"}},
      {"image/edit/gemini_25_flash",
       R"(,"prompt":"a fox","image_media_tokens":["m_owl","m_fox"],"image_quality":"low")",
       "fal-ai/gemini-25-flash-image/edit",
       R"({"prompt":"a fox","image_urls":["owl","fox"],"num_images":1,"output_format":"png"})",
       0,
       "gemini_25_flash edit - - - - - a fox",
       {"m_owl imgref", "m_fox imgref"}},
      {"image/angle/flux_2_lora",
       R"(,"image_media_token":"m_fox","horizontal_angle":-90,"zoom":0)",
       "fal-ai/flux-2-lora-gallery/multiple-angles",
       R"({"image_urls":["fox"],"horizontal_angle":270.0,"zoom":0.0,"enable_safety_checker":false,)"
       R"("output_format":"png"})",
       2,
       "flux_2_lora_angles edit - - - - - -",
       {"m_fox imgsrc"}},
      {"image/angle/qwen_edit_2511",
       R"(,"image_media_token":"m_fox","additional_prompt":"","image_size":"portrait_sixteen_nine","num_images":"four")",
       "fal-ai/qwen-image-edit-2511-multiple-angles",
       R"({"image_urls":["fox"],"additional_prompt":"","image_size":"portrait_16_9","num_images":4,)"
       R"("enable_safety_checker":false,"output_format":"png"})",
       16,
       "qwen_edit_2511_angles edit tall_nine_by_sixteen - 4 - - ",
       {"m_fox imgsrc"}},
      {"image/remove_background", R"(,"media_file_token":"m_fox")", "fal-ai/imageutils/rembg", R"({"image_url":"fox"})",
       0, ""},

      {"object/hunyuan_2.0_image_to_3d",
       R"(,"media_file_token":"m_fox")",
       "fal-ai/hunyuan3d/v2",
       R"({"input_image_url":"fox","textured_mesh":true})",
       0,
       "hunyuan_3d_2p0 - - - - - - -",
       {"m_fox imgref"}},
      {"object/hunyuan_2.1_image_to_3d",
       R"(,"media_file_token":"m_fox")",
       "fal-ai/hunyuan3d-v21",
       R"({"input_image_url":"fox","textured_mesh":true})",
       0,
       "hunyuan_3d_2p1 - - - - - - -",
       {"m_fox imgref"}},
      {"object/multi_function/hunyuan3d_v3",
       R"(,"prompt":"a","image_media_token":"m_fox","face_count":5,"generate_type":"low_poly")",
       "fal-ai/hunyuan3d-v3/sketch-to-3d",
       R"({"prompt":"a","input_image_url":"fox","face_count":5,"generate_type":"LowPoly","enable_pbr":true})",
       0,
       "hunyuan_3d_3 - - - - - - a",
       {"m_fox imgref"}},
      {"object/multi_function/hunyuan3d_v3", R"(,"prompt":"a","polygon_type":"quadrilateral")",
       "fal-ai/hunyuan3d-v3/text-to-3d", R"({"prompt":"a","polygon_type":"quadrilateral","enable_pbr":true})", 0,
       "hunyuan_3d_3 - - - - - - a"},
      {"object/multi_function/hunyuan3d_v3",
       R"(,"prompt":" ","image_media_token":"m_fox","back_image_media_token":"m_owl","enable_pbr":false)",
       "fal-ai/hunyuan3d-v3/image-to-3d",
       R"({"input_image_url":"fox","back_image_url":"owl","enable_pbr":false})",
       0,
       "hunyuan_3d_3 - - - - - -  ",
       {"m_fox imgref", "m_owl imgref"}},
  };
  // Declared outside the loop because the handlers given to `fal` refer to it and stay registered
  // after their iteration ends.
  std::string id;
  for (const auto& c : cases) {
    SCOPED_TRACE(fmt::format("{} {}", c.path, c.fields));
    // Unique for each case, since each one adds exactly one request: the first gets fal_0, the
    // second fal_1. The rejected orders further down never get to fal and don't disturb the count.
    id = fmt::format("fal_{}", fal.requests().size());
    fal.answer("POST", fmt::format("/{}", c.fal_model), [&](const ReceivedRequest&) { return accepted(id); });
    auto before = balance();
    // Kept in a variable because the same token is needed again below for the repeated order.
    auto token = generate_random_uuid();
    auto response = ask(c.path, c.fields, signed_in, token);
    // Ends the whole test on failure, because the lines below read the request and the row that
    // only an accepted order leaves behind.
    ASSERT_EQ(response.status, 200) << response.body;
    EXPECT_EQ(before - balance(), c.credits);

    auto sent = fal.requests().back();
    EXPECT_EQ(sent.path, fmt::format("/{}", c.fal_model));
    EXPECT_EQ(std::regex_replace(sent.body, std::regex(R"(https?://[^"]*/([a-z]+)\.png)"), "$1"), c.fal_input);

    auto job = must(json::read<Reply>(response.body)).inference_job_token;
    // Ties the three sides together: the row must have the token that the client was given and the
    // ID that fal returned. `categories` fills two of the columns. Rows of earlier cases remain in
    // this table, so only the last one belongs to this case.
    EXPECT_EQ(rows("token, maybe_external_third_party_id, product_category, inference_category, status, "
                   "maybe_creator_user_token, maybe_wallet_ledger_entry_token",
                   "generic_inference_jobs")
                  .back(),
              fmt::format("{} {} {} pending {} -", job, id, categories(c.path), ann));
    auto prompts = rows(
        "maybe_model_type, maybe_generation_mode, maybe_aspect_ratio, maybe_resolution, maybe_batch_count, "
        "maybe_generate_audio, maybe_duration_seconds, maybe_positive_prompt",
        "prompts");
    // A case without an expected prompt, such as image/remove_background, must leave the table
    // empty, because its model has no type.
    EXPECT_EQ(prompts, c.prompt.empty() ? std::vector<std::string>() : std::vector{c.prompt});
    EXPECT_EQ(rows("media_token, context_semantic_type", "prompt_context_items"), c.context);

    // Repeated orders, orders without a login, and deleted images are rejected and cost nothing.
    EXPECT_EQ(ask(c.path, c.fields, signed_in, token).status, 400);
    // The token has been used by now, so even an endpoint that is open to visitors answers 400.
    // The others answer 401, because the caller is unknown.
    EXPECT_EQ(ask(c.path, c.fields, {}, token).status, free_for_visitors.contains(c.path) ? 400 : 401);
    // Sends a new token this time, so that the order can fail only because of its image. Cases
    // that don't use m_fox come out unchanged and are skipped. The status depends on the endpoint,
    // which may answer 400 or 404.
    auto with_deleted_image = std::regex_replace(std::string(c.fields), std::regex("m_fox"), "m_deleted");
    if (with_deleted_image != c.fields) {
      EXPECT_THAT(ask(c.path, with_deleted_image, signed_in).status, AnyOf(400, 404));
    }
    EXPECT_EQ(before - balance(), c.credits);

    // The next case compares these two tables as a whole, so they must be empty again.
    for (auto table : {"prompts", "prompt_context_items"})
      must(Transactor(server.db).execute(fmt::format("DELETE FROM {}", table)));
  }
}

// A large image must be sent as the URL of a reduced copy if a video, an object or a splat is made
// from it. The endpoints for images have to send the original, however large it is.
TEST_F(GenerateTest, MakesVideosAndObjectsFromSmallerCopiesOfLargeImages) {
  // Makes only the fox large. In the orders that combine it with the owl, the owl's URL must stay
  // as it is, which shows that each image is judged by its own size.
  must(Transactor(server.db).execute("UPDATE media_files SET file_size_bytes = 20000000 WHERE token = 'm_fox'"));
  server.state->media_host = {"https://cdn", true};
  server.state->world_labs.base_url = fal.url();
  // The path of the endpoint, the fields of the request, the path at the provider, and the part of
  // the sent body that shows which URL was used.
  const std::tuple<std::string_view, std::string_view, std::string, std::string> cases[] = {
      {"video/multi_function/kling_3p0_pro", R"(,"image_media_token":"m_fox","end_image_media_token":"m_owl")",
       "/fal-ai/kling-video/v3/pro/image-to-video", R"("start_image_url":"smaller fox","end_image_url":"owl")"},
      {"video/kling_1.6_pro_image_to_video", R"(,"media_file_token":"m_owl","end_frame_image_media_token":"m_fox")",
       "/fal-ai/kling-video/v1.6/pro/image-to-video", R"("image_url":"owl","tail_image_url":"smaller fox")"},
      {"video/veo_2_image_to_video", R"(,"media_file_token":"m_fox")", "/fal-ai/veo2/image-to-video",
       R"("image_url":"smaller fox")"},
      {"object/multi_function/hunyuan3d_v3", R"(,"image_media_token":"m_fox")", "/fal-ai/hunyuan3d-v3/image-to-3d",
       R"("input_image_url":"smaller fox")"},
      {"splat/worldlabs_marble_0p1_mini", R"(,"image_media_file_token":"m_fox")", "/marble/v1/worlds:generate",
       R"("uri":"smaller fox")"},
      {"image/edit/gemini_25_flash", R"(,"prompt":"a fox","image_media_tokens":["m_fox"])",
       "/fal-ai/gemini-25-flash-image/edit", R"("image_urls":["fox"])"},
      {"image/remove_background", R"(,"media_file_token":"m_fox")", "/fal-ai/imageutils/rembg", R"("image_url":"fox")"},
  };
  // The first pattern has the resizing options between the host and the directory, and the second
  // has the directory right after the host, so no URL matches both.
  const std::regex smaller(
      R"(https://cdn/cdn-cgi/image/width=1920,format=jpeg,onerror=redirect,quality=95/media/[^"]*/(\w+)\.png)"),
      original(R"(https://cdn/media/[^"]*/(\w+)\.png)");
  for (const auto& [path, fields, provider_path, sent] : cases) {
    // Carries an ID under two names, so that one answer serves both providers.
    fal.answer("POST", provider_path, {.body = R"({"request_id":"id","operation_id":"id"})"});
    ASSERT_EQ(ask(path, fields, signed_in).status, 200) << path;
    // Reduced copies become "smaller fox" and originals just "fox". If the wrong kind was sent,
    // the expected text isn't found.
    auto body = std::regex_replace(fal.requests().back().body, smaller, "smaller $1");
    EXPECT_THAT(std::regex_replace(body, original, "$1"), HasSubstr(sent));
  }
}

// Covers requests that must fail before anything is submitted. Several have more than one thing
// wrong with them, and the expected answer then shows which check comes first for that endpoint.
TEST_F(GenerateTest, RejectsBadRequestsBeforeItCharges) {
  // One credit less than the 15 that the cheapest order of nano_banana_pro costs, so a request
  // that passes all checks ends with 402 instead of being sent.
  must(Transactor(server.db).execute("UPDATE wallets SET banked_credits = 14"));
  // `anonymous` has no headers at all. The banned user has a valid session, so a refusal comes
  // from the ban and not from a missing login.
  http::Headers anonymous, banned = server.signed_in(make_user(server.db, {.columns = {{"is_banned", true}}}));
  // One endpoint from each family whose checks run in a different order. The two kling endpoints
  // differ as well: given a video and a bad token, `kling` complains about the video and `master`
  // about the token.
  const std::string pro = "image/multi_function/nano_banana_pro", veo = "video/multi_function/veo_3p1_fast",
                    kling = "video/kling_2.1_pro_image_to_video", master = "video/kling_2.1_master_image_to_video";
  const std::string trigger = R"(,"prompt":" SIWFIFE_dglsoln_iglijtp ")";
  struct {
    std::string path, fields;
    http::Headers headers;
    // If empty, the case gets a valid new token. The value "bad" has the wrong format, and so it
    // reveals whether the token is checked before or after the login and the media.
    std::string token;
    int status;
    std::string answer;  // a part of it
  } cases[] = {
      // Messages of the JSON reader name the endpoint's own record.
      {pro, R"(,"resolution":"half_k")", anonymous, "", 400,
       "unknown variant `half_k`, expected one of `one_k`, `two_k`, `four_k` at line 1"},
      {veo, R"(,"resolution":4)", anonymous, "", 400, "Json deserialize error: expected value"},
      // Families of endpoints run their checks in different orders.
      {pro, trigger, anonymous, "bad", 402, "Payment Required"},
      {pro, "", anonymous, "bad", 400, "idempotency token does not match the expected format"},
      {veo, "", anonymous, "bad", 401, "Unauthorized"},
      // Banned users can't order free images either, although anonymous callers can.
      {pro, "", banned, "", 401, "Unauthorized"},
      {"image/edit/seededit_3", R"(,"image_media_token":"m_fox")", banned, "", 401, "Unauthorized"},
      {kling, "", signed_in, "bad", 400, "No media file token provided"},
      {kling, R"(,"media_file_token":"m_clip")", signed_in, "bad", 400, "Media file must be a JPG or PNG image"},
      {master, R"(,"media_file_token":"m_clip")", signed_in, "bad", 400, "idempotency token does not match"},
      // Unusable media.
      {pro, R"(,"image_media_tokens":["m_fox","m_gone"])", signed_in, "", 400, "Not all media files could be found"},
      {veo, R"(,"end_frame_image_media_token":"m_owl")", signed_in, "", 400, "Media for end frame not found."},
      {kling, R"(,"media_file_token":"m_fox","end_frame_image_media_token":"m_fox")", signed_in, "", 400,
       "Media files found: 1, tokens provided: 2"},
      {master, R"(,"media_file_token":"m_gone")", signed_in, "", 404, "Not Found"},
      // A token with a trailing blank names the same file, so these requests get as far as the charge.
      {veo, R"(,"start_frame_image_media_token":"m_fox ")", signed_in, "", 402, "Payment Required"},
      {kling, R"(,"media_file_token":"m_fox","end_frame_image_media_token":"m_owl ")", signed_in, "", 402,
       "Payment Required"},
      {pro, R"(,"prompt":"a fox","image_media_tokens":["m_fox "])", signed_in, "", 402, "Payment Required"},
      // A prompt that the model doesn't accept.
      {pro, R"(,"prompt":"hi")", signed_in, "", 400,
       "The prompt is too short: this model needs at least 3 character(s)."},
      // Too few credits.
      {pro, R"(,"prompt":"a fox")", signed_in, "", 402, "Payment Required"},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(fmt::format("{} {}", c.path, c.fields));
    // Each case without a token of its own gets a new one, so none of them can fail as a repeated
    // order.
    auto response = ask(c.path, c.fields, c.headers, c.token.empty() ? generate_random_uuid() : c.token);
    EXPECT_EQ(response.status, c.status);
    EXPECT_THAT(response.body, HasSubstr(c.answer));
  }
  // A request is also read from a JSON list of its values. Five values for a record of six are
  // refused because of the length, and the message has the name that the model gives its request.
  auto short_list = server.ask("POST", "/v1/generate/" + pro, {}, R"(["token", null, null, null, null])");
  EXPECT_THAT(short_list.body,
              HasSubstr("invalid length 5, expected struct NanoBananaProMultiFunctionImageGenRequest with 6 elements"));
  // Checked once for all cases together. It matters most for those that got as far as the charge
  // and were answered with 402: they must neither lose credits nor get to the provider.
  EXPECT_EQ(balance(), 14);
  EXPECT_THAT(fal.requests(), IsEmpty());
}

// A caller without an account can order from the free endpoints. The second half shows that the
// checks of the media and the inputs still apply to such a caller.
TEST_F(GenerateTest, FreeModelsNeedNoLogin) {
  AnonymousVisitorTrackingToken zoe("avt_zoe");
  // One body for all these endpoints. Each finds the image under the name that it expects, and the
  // remaining fields do no harm.
  auto media = R"(,"image_media_token":"m_fox","mask_media_token":"m_owl","media_file_token":"m_fox")";
  for (auto [path, fal_model] : free_for_visitors) {
    // The endpoint's path doubles as the ID of the job at fal, so the row below can be matched
    // with the endpoint that wrote it.
    fal.answer("POST", fmt::format("/{}", fal_model), accepted(path));
    EXPECT_EQ(ask(path, media, server.visitor(zoe)).status, 200) << path;
    // The job must belong to the visitor's tracking token, with no user recorded.
    EXPECT_EQ(rows("maybe_external_third_party_id, maybe_creator_anonymous_visitor_token, maybe_creator_user_token",
                   "generic_inference_jobs")
                  .back(),
              fmt::format("{} {} -", path, zoe));
  }

  // The first endpoint costs credits, so it requires a login. For the free ones, a missing field,
  // a null and an unknown token each have a message of their own. The last case has only a back
  // image, which `mode_of` doesn't count, so no mode fits.
  struct {
    std::string_view path, fields;
    std::string_view answer;
  } cases[] = {
      {"image/edit/qwen", R"(,"image_media_token":"m_fox")", "Unauthorized"},
      {"image/edit/seededit_3", "", "missing field `image_media_token` at line 1"},
      {"image/edit/seededit_3", R"(,"image_media_token":null)", "invalid type: null, expected a string"},
      {"image/edit/seededit_3", R"(,"image_media_token":"m_gone")", "No media files found for provided tokens"},
      {"object/multi_function/hunyuan3d_v3", R"(,"back_image_media_token":"m_fox")",
       "Either prompt or image_media_token must be provided"},
  };
  // Sends no headers, not even a visitor's token, so the free endpoints must get to their other
  // checks without one.
  for (const auto& c : cases) EXPECT_THAT(ask(c.path, c.fields, {}).body, HasSubstr(c.answer));
}

// A prompt with a trigger produces a job that has already failed. The order itself still succeeds
// with 200, and only the row tells of the failure.
TEST_F(GenerateTest, SimulatesAFailedJob) {
  // The first prompt names a category of failure, which must be recorded. The second names none,
  // so `record_failure` falls back to generation_failed.
  for (auto prompt : {"Simulate_Zentile_Failure rule_bans_user_content please", "test_zentile_failure"})
    EXPECT_EQ(
        ask("image/flux_1_dev_text_to_image", fmt::format(R"(,"prompt":"{}","num_images":"two")", prompt), signed_in)
            .status,
        200);
  EXPECT_THAT(rows("status, frontend_failure_category", "generic_inference_jobs"),
              ElementsAre("complete_failure rule_bans_user_content", "complete_failure generation_failed"));
  // Two images were ordered, and this model normally records auto as its aspect ratio. Both
  // columns must still be empty, because `record_failure` resets them.
  EXPECT_THAT(rows("maybe_model_type, maybe_aspect_ratio, maybe_batch_count", "prompts"),
              ElementsAre("flux_1_dev - -", "flux_1_dev - -"));
  // No answer was registered for fal in this test, and none is needed, since a simulated failure
  // returns before the submission.
  EXPECT_THAT(fal.requests(), IsEmpty());
}

// An endpoint with debug logs writes one entry for the request and another if the provider fails,
// so the test lets fal fail in order to see both.
TEST_F(GenerateTest, WritesDebugLogsForStaff) {
  fal.answer("POST", "/fal-ai/bytedance/seedance/v1/pro/image-to-video", {.status = 500, .body = "busy"});
  auto token = generate_random_uuid();
  EXPECT_EQ(ask("video/seedance_1.0_pro_image_to_video", R"(,"media_file_token":"m_fox","duration":"ten_seconds")",
                signed_in, token)
                .status,
            500);
  // The first entry holds the request as it was understood, with null for the fields that the
  // client left out. The second has the model's display name and fal's own error text, which
  // `submit` puts together.
  EXPECT_THAT(rows("debug_log_type, maybe_log_level, maybe_creator_user_token, maybe_url, message", "debug_logs"),
              ElementsAre(fmt::format("http_request info {} /v1/generate/video/seedance_1.0_pro_image_to_video "
                                      R"({{"uuid_idempotency_token":"{}","media_file_token":"m_fox","prompt":null,)"
                                      R"("resolution":null,"duration":"ten_seconds"}})",
                                      ann, token),
                          fmt::format("backend_failure error {} /v1/generate/video/seedance_1.0_pro_image_to_video "
                                      R"(Seedance 1.0 Pro generation failed: FalError(Other("busy")))",
                                      ann)));
  // Both entries must share one event token, by which everything that was logged for a request can
  // be found.
  auto events = rows("event_token", "debug_logs");
  EXPECT_EQ(events[0], events[1]);
}

// Covers the failures that happen after the charge. Each must give the credits back and leave no
// prompt behind.
TEST_F(GenerateTest, RefundsTheCreditsIfNoJobIsRecorded) {
  // In the first three cases `submit` fails: fal refuses, its answer isn't JSON, or the answer has
  // no ID. In the last one fal accepts the job, but the ID of 1,000 characters can't be stored, so
  // the failure comes from recording.
  struct {
    std::string what;
    http::Response answer;
  } cases[] = {
      {"refused", {.status = 403, .body = R"({"detail":"User is locked. Reason: Exhausted balance."})"}},
      {"unreadable", {.body = "<html>"}},
      {"without an id", {.body = "{}"}},
      {"no row for it", accepted(std::string(1000, 'x'))},  // longer than the column
  };
  // The handler returns whatever this holds at the time of the request, so it is registered once
  // and each case only assigns its answer.
  http::Response answer;
  fal.answer("POST", "/fal-ai/nano-banana-pro", [&](auto&) { return answer; });
  for (auto& c : cases) {
    SCOPED_TRACE(c.what);
    answer = c.answer;
    auto token = generate_random_uuid();
    // The order must report an error even in the last case, in which the provider accepted the
    // job.
    EXPECT_EQ(ask("image/multi_function/nano_banana_pro", R"(,"prompt":"a fox")", signed_in, token).status, 500);
    EXPECT_EQ(balance(), 10'000);
    EXPECT_THAT(rows("token", "prompts"), IsEmpty());
    // The token stays used although the order failed and was refunded. A client that wants to try
    // again needs a new one.
    auto again = ask("image/multi_function/nano_banana_pro", R"(,"prompt":"a fox")", signed_in, token);
    EXPECT_EQ(again.status, 400);
    EXPECT_THAT(again.body, HasSubstr("repeated idempotency token"));
  }
  // One submission for each of the four cases. The repeated orders were stopped before they got to
  // fal.
  EXPECT_THAT(fal.requests(), SizeIs(4));
  // Each case leaves two entries, the deduction and its refund, which makes 4 * 2 = 8. A refund is
  // added to the ledger and doesn't remove the deduction.
  EXPECT_THAT(rows("entry_type", "wallet_ledger_entries"), SizeIs(8));
}

// The opposite of the test above: if only the prompt can't be written, the job stays, the order
// succeeds and the charge stands.
TEST_F(GenerateTest, KeepsTheJobWhenItsPromptCannotBeRecorded) {
  fal.answer("POST", "/fal-ai/nano-banana-pro/edit", accepted("fal_1"));
  // Makes the database refuse this one prompt while the job's row can still be inserted, so that
  // exactly one of the two writes fails.
  must(Transactor(server.db).execute(
      "ALTER TABLE prompts ADD CONSTRAINT no_fox CHECK (maybe_positive_prompt != 'a fox')"));
  auto fields = R"(,"prompt":"a fox","image_media_tokens":["m_fox"])";
  EXPECT_EQ(ask("image/multi_function/nano_banana_pro", fields, signed_in).status, 200);
  must(Transactor(server.db).execute("ALTER TABLE prompts DROP CONSTRAINT no_fox"));
  // The job is there under fal's ID, so its result can still be delivered. It just refers to no
  // prompt.
  EXPECT_THAT(rows("maybe_external_third_party_id, maybe_prompt_token", "generic_inference_jobs"),
              ElementsAre("fal_1 -"));
  // The 15 credits for one image aren't refunded, because the user will get what was paid for.
  EXPECT_EQ(balance(), 10'000 - 15);
}

// The provider accepts no job until 50 requests wait for it, many more than the server has database connections.
TEST_F(GenerateTest, ManyAtOnceAreEachRecordedAndPaidOnce) {
  constexpr size_t count = 200;
  // Counted atomically, because many submissions are answered at the same time.
  std::atomic<int> submissions = 0;
  // Keeps the test from hanging. If fewer than 50 orders ever wait together, the handler gives up
  // after 60 seconds with 504, and the check of the answers fails.
  auto deadline = runtime::after(std::chrono::seconds(60));
  fal.answer("POST", "/fal-ai/nano-banana-pro", [&](const ReceivedRequest&) {
    // Takes its number before it waits, so each job gets an ID of its own even though many are
    // released at the same moment.
    int number = ++submissions;
    // Holds back the first 49 submissions until the 50th arrives. Those after that pass at once.
    while (submissions < 50) {
      if (runtime::Clock::now() > deadline) return http::Response{.status = 504};
      runtime::sleep_for(std::chrono::milliseconds(20));
    }
    return accepted(fmt::format("fal_{}", number));
  });
  // With only 5 connections, an order that held one while it waited for the provider would block
  // the rest: 5 would be waiting, the 50th would never arrive, and the deadline would pass.
  server.state->mysql = mysql::Pool({.url = server.db.url(), .max_connections = 5});

  std::mutex mutex;  // under the sanitizers each task is a thread
  std::map<int, int> answers;
  runtime::Loop loop;
  // Shared by all tasks and, like `answers`, changed only under the mutex.
  size_t left = count;
  for (size_t i = 0; i < count; ++i)
    loop.spawn([&] {
      // Runs before the lock is taken. Under the lock the orders would follow one another, and 50
      // of them could never wait together.
      int status = ask("image/multi_function/nano_banana_pro", R"(,"prompt":"a fox")", signed_in).status;
      std::lock_guard lock(mutex);
      ++answers[status];
      // The last task to finish ends the loop, which lets `run` below return.
      if (--left == 0) loop.stop();
    });
  loop.run();

  // The key is the HTTP status and the value is the number of orders, which happens to be 200 as
  // well. A single entry means that no order failed.
  EXPECT_THAT(answers, ElementsAre(std::pair(200, count)));
  // 200 orders at 15 credits cost 3,000, so 7,000 must remain. If two charges overwrote each
  // other, more would be left.
  EXPECT_EQ(balance(), 10'000 - count * 15);
  // Exactly one entry for each order, so nothing was charged twice or refunded.
  EXPECT_THAT(rows("token", "wallet_ledger_entries"), SizeIs(count));
  // Joins each charge to its job by the job's token. The count falls short if a charge has no job,
  // or if two jobs got the same ID from fal.
  EXPECT_EQ(must(Transactor(server.db).fetch_one<int>(
                "SELECT COUNT(DISTINCT maybe_external_third_party_id) FROM generic_inference_jobs "
                "JOIN wallet_ledger_entries ON maybe_entity_ref = generic_inference_jobs.token")),
            count);
}

// Shows that an exception between the charge and the recording is handled like a returned error:
// the caller gets a response, and the credits come back.
TEST_F(GenerateTest, RefundsTheCreditsAfterAnException) {
  // Finding the caller is the only step that this order needs, because the charge is made to the
  // wallet of `generation.user`. The array is static because the model only refers to it.
  static constexpr GenerationStep steps[] = {generation_steps::find_caller};
  // A minimal model with its own `order`, so `run_generation` goes straight to `carry_out` without
  // any fal mode. It has no `insert_job`, which is never called because `submit` throws first.
  static const GenerationModel model{
      .request_name = "Request", .first_steps = steps, .order = [](const Generation&) {
        // The order must cost something, or there would be no deduction to refund when the
        // exception comes.
        return GenerationOrder{.credits = 10,
                               .submit = []() -> Result<ProviderIds, CommonWebError> { throw std::bad_alloc(); }};
      }};
  // The model belongs to no route of the server, so the request is put together by hand and
  // `generate` is called directly.
  http::Request request;
  request.headers = signed_in;
  request.headers.add("Content-Type", "application/json");
  // The empty token is accepted because this model has no step that checks it.
  request.given_body = R"({"uuid_idempotency_token":""})";
  Call call{request, *server.state};
  EXPECT_EQ(generate(call, model).status, 500);
  // Taken together with the 500 above, this shows that the charge was undone and that the
  // exception didn't leave `generate`.
  EXPECT_EQ(balance(), 10'000);
}

}  // namespace
