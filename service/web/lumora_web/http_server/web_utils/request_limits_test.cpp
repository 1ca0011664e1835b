// Checks the limits on texts and lists in requests, through the endpoints.
#include <gtest/gtest.h>

#include "service/web/lumora_web/testing/test_server.h"

namespace {

// The count is tested before it is decremented, so 0 gives an empty string.
std::string repeated(std::string_view text, size_t count) {
  std::string all;
  while (count--) all += text;
  return all;
}

// GoogleTest creates a new fixture, and so a new server, for each test. The tests only look for
// the message of a limit in the reply. A request that fails for another reason therefore still
// counts as within the limit.
class RequestLimitsTest : public testing::Test {
 protected:
  // Sends a request in which "..." is replaced by the content.
  std::string ask(std::string_view path, std::string_view fields, const std::string& content) {
    std::string body = fmt::format(R"({{"uuid_idempotency_token":"t",{}}})", fields);
    // `fields` must contain "...". Otherwise, find() returns npos and replace() throws
    // std::out_of_range.
    body.replace(body.find("..."), 3, content);
    return server.ask("POST", fmt::format("/v1/{}", path), {{"X-Forwarded-For", "1.2.3.4"}}, body).body;
  }
  TestServer server;
};

TEST_F(RequestLimitsTest, TextsAreMeasuredAsJson) {
  constexpr size_t name = 4096, comment = 32'768, usual = 65'536, edited = 131'072, prompt = 262'144, any = 1'000'000;
  const struct {
    std::string path, fields, key;
    // In bytes of JSON. The row with the map subtracts the 8 bytes of {"a":""}, because a map is
    // measured as a whole: 65,528 letters fit there.
    size_t longest;
  } cases[] = {
      {"web_referrals/record", R"("maybe_referral_url":"...")", "maybe_referral_url", usual},
      {"video_info/notes", R"("uploaded_video_token":"uvt_1","maybe_comments":"...")", "maybe_comments", usual},
      {"media_files/rename/m_1", R"("name":"...")", "name", name},
      {"weights/weight/weight_1", R"("title":"...")", "title", name},
      {"weights/weight/weight_1", R"("description_markdown":"...")", "description_markdown", edited},
      {"comments/new", R"("entity_type":"user","entity_token":"U:1","comment_markdown":"...")", "comment_markdown",
       comment},
      {"prompts/create", R"("positive_prompt":"...")", "positive_prompt", usual},
      {"animation/rerender/create", R"("prompt":"...")", "prompt", usual},
      {"workflow/comfy/create", R"("maybe_json_modifications":{"a":"..."})", "maybe_json_modifications",
       usual - std::string_view(R"({"a":""})").size()},
      {"omni_gen/cost/image", R"("model":"nano_banana","prompt":"...")", "prompt", prompt},
      {"omni_gen/cost/video", R"("model":"veo_2","prompt":"","negative_prompt":"...")", "negative_prompt", prompt},
      {"image_studio/update_job_status", R"("job_token":"j","job_status":"started","images":["..."])", "images", any},
  };
  for (const auto& [path, fields, key, longest] : cases) {
    auto is_too_long = [&](const std::string& text) {
      return ask(path, fields, text).contains(key + " is longer than ");
    };
    EXPECT_FALSE(is_too_long(std::string(longest, 'x'))) << fields;
    // This raw string is JSON for a line end and a quote, 4 bytes for 2 characters. The text
    // reaches the limit exactly, so nothing may be escaped twice when it is measured.
    EXPECT_FALSE(is_too_long(repeated(R"(\n\")", longest / 4))) << fields;
    // This key has no limit of its own, so there is no length at which the message must appear.
    if (longest == any) continue;
    EXPECT_TRUE(is_too_long(std::string(longest + 1, 'x'))) << fields;
    // Each escape takes 6 bytes of JSON, but 1 byte when decoded. For a limit of 4,096, 683 of
    // them make 4,098 bytes, which is too long only if the JSON is measured.
    EXPECT_TRUE(is_too_long(repeated(R"(\u0001)", longest / 6 + 1))) << fields;
  }
}

TEST_F(RequestLimitsTest, ListLimitsDependOnTheKey) {
  const struct {
    std::string path, fields, key;
    size_t fitting, too_many;  // too_many: 0 if the endpoint has its own limit
    // Rows that leave this out send strings. Reports are objects, so their row brings its own
    // item.
    std::string item = R"("a")";
  } cases[] = {
      {"omni_gen/cost/video", R"("model":"seedance_2p5","reference_image_media_tokens":[...])",
       "reference_image_media_tokens", 30, 31},
      {"omni_api/generate/image", R"("image_urls":[...])", "image_urls", 30, 31},
      {"generate/image/multi_function/nano_banana", R"("image_media_tokens":[...])", "image_media_tokens", 30, 31},
      {"folders/media_files/folder_1/bulk_add", R"("media_file_tokens":[...])", "media_file_tokens", 5000, 0},
      {"tags/bulk_add", R"("media_file_tokens":["m_1"],"maybe_tags_list":[...])", "maybe_tags_list", 500, 501},
      {"image_studio/update_job_status", R"("job_token":"j","job_status":"started","images":[...])", "images", 30, 31},
      {"vc/report_analytics",
       R"("idempotency_token":"t","program_name":"p","program_installation_uuid":"u","reports":[...])", "reports", 5000,
       0, R"({"event_type":"a","event_level":"info","event_payload":"","event_timestamp":1})"},
  };
  for (const auto& [path, fields, key, fitting, too_many, item] : cases) {
    auto refusal = fmt::format("too many {} in one request", key);
    // `count` must be at least 1, because `count - 1` would wrap around at 0. The last item gets
    // no comma, as JSON requires.
    auto items = [&](size_t count) { return repeated(item + ",", count - 1) + item; };
    EXPECT_FALSE(ask(path, fields, items(fitting)).contains(refusal)) << path;
    // If `too_many` is 0, the fitting number is sent again, and the refusal must be absent again.
    EXPECT_EQ(ask(path, fields, items(std::max(too_many, fitting))).contains(refusal), too_many > 0) << path;
  }
}

}  // namespace
