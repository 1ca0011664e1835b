// Which texts of a request may be longer than 64 KiB, over all endpoints.
#include <gtest/gtest.h>

#include "service/web/lumora_web/testing/test_server.h"

namespace {

constexpr size_t usual = 65'536;

// Puts the fields into a JSON object after a fixed token, then replaces the first "TEXT" by
// `length` letters. In the format string, "{{" and "}}" stand for single braces. The fields must
// contain "TEXT", or else find() returns npos and replace() throws.
std::string with_text(std::string_view fields, size_t length) {
  std::string body = fmt::format(R"({{"uuid_idempotency_token":"t",{}}})", fields);
  return body.replace(body.find("TEXT"), 4, std::string(length, 'x'));
}

TEST(LongTexts, AreTakenOnlyWhereTheyAreOfUse) {
  TestServer server;
  const struct {
    std::string path, fields, refused_key;  // none: any length will do
  } cases[] = {
      {"web_referrals/record", R"("maybe_referral_url":"http://TEXT")", "maybe_referral_url"},
      {"video_info/notes", R"("uploaded_video_token":"uvt_1","maybe_comments":"TEXT")", "maybe_comments"},
      {"prompts/create", R"("positive_prompt":"TEXT")", "positive_prompt"},
      {"prompts/create", R"("negative_prompt":"TEXT")", "negative_prompt"},
      {"animation/rerender/create", R"("prompt":"TEXT")", "prompt"},
      {"workflows/enqueue_vst", R"("style":"pop_art","input_file":"m_1","travel_prompt":"TEXT")", "travel_prompt"},
      {"workflow/comfy/create", R"("maybe_json_modifications":{"a":"TEXT"})", "maybe_json_modifications"},
      {"workflow/comfy/create", R"("maybe_json_modifications":{"TEXT":1})", "maybe_json_modifications"},
      {"omni_gen/cost/image", R"("model":"nano_banana","prompt":"TEXT")", ""},
      {"omni_gen/cost/video", R"("model":"veo_2","prompt":"","negative_prompt":"TEXT")", ""},
      {"image_studio/update_job_status", R"("job_token":"j","job_status":"started","images":["TEXT"])", ""},
  };
  for (const auto& a : cases) {
    auto is_too_long = [&](size_t length) {
      auto reply = server.ask("POST", "/v1/" + a.path, {{"X-Forwarded-For", "1.2.3.4"}}, with_text(a.fields, length));
      // With an empty refused_key, this looks for " is longer than 65536 bytes" alone, so it would
      // notice a refusal of any field.
      return reply.body.contains(a.refused_key + " is longer than 65536 bytes");
    };
    // Only the message about the length counts here. A request may fail for another reason, such
    // as an unknown token, and still pass. The lengths tried are 32,768 and 65,537.
    EXPECT_FALSE(is_too_long(usual / 2)) << a.fields;
    EXPECT_EQ(is_too_long(usual + 1), !a.refused_key.empty()) << a.fields;
  }
}

}  // namespace
