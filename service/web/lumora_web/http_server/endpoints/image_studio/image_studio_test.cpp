#include "lib/encoding/base64.h"
#include "lib/files/media/geotags.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/upload_testing.h"
#include "tests/testing/disconnected_client.h"
#include "tests/testing/media.h"

namespace {

using testing::HasSubstr;

class ImageStudio : public Uploads {
 protected:
  int report(std::string_view job, std::string_view status, const std::vector<std::string>& images) {
    auto body = fmt::format(R"({{"job_token":"{}","job_status":"{}","images":{}}})", job, status, json::write(images));
    return server.ask("POST", "/v1/image_studio/update_job_status", {}, body).status;
  }
  std::string progress() {
    return must(Transactor(server.db).fetch_one<std::string>(
        "SELECT CONCAT_WS(' ', status, (SELECT COUNT(*) FROM media_files)) FROM generic_inference_jobs"));
  }
  http::Response snapshot(std::string bytes, http::Headers headers, std::string token = generate_random_uuid(),
                          Fields more = {}) {
    more.insert(more.end(), {{"uuid_idempotency_token", token}, {"snapshot", std::move(bytes)}});
    return send_form("/v1/image_studio/scene_snapshot", form_of(more, std::nullopt), std::move(headers));
  }
};

TEST_F(ImageStudio, AJobAcceptsImagesUntilItHasSucceeded) {
  server.db.insert("generic_inference_jobs", {{"token", "jinf_1"},
                                              {"status", "pending"},
                                              {"inference_category", "image_generation"},
                                              {"maybe_creator_user_token", ann}});
  auto jpeg = make_picture(".jpg");
  EXPECT_EQ(report("jinf_2", "started", {}), 404);
  EXPECT_EQ(report("jinf_1", "pending", {}), 400);
  EXPECT_EQ(report("jinf_1", "dead", {base64_encode(jpeg)}), 200);
  EXPECT_EQ(object(), jpeg);
  EXPECT_EQ(newest("media_type, origin_product_category, maybe_source_job_token, maybe_creator_user_token, "
                   "maybe_frame_width, maybe_public_bucket_prefix"),
            R"(["jpg", "image_studio", "jinf_1", "user_ann", 80, "image_"])");
  for (const auto& broken : {"data:image/jpeg;base64," + base64_encode(jpeg), base64_encode("words")})
    EXPECT_EQ(report("jinf_1", "complete_success", {broken}), 500);
  EXPECT_EQ(progress(), "pending 1");

  for (int i = 0; i < 2; ++i)
    EXPECT_EQ(report("jinf_1", "complete_success", {base64_encode(make_picture(".webp"))}), 200);
  EXPECT_EQ(progress(), "complete_success 2");
  EXPECT_EQ(newest("media_type, maybe_public_bucket_extension"), R"(["png", ".webp"])");
}

TEST_F(ImageStudio, AReportIsStoredEvenIfItsClientDisconnects) {
  server.db.insert("generic_inference_jobs",
                   {{"token", "jinf_1"}, {"status", "pending"}, {"inference_category", "image_generation"}});
  auto large = make_picture(".webp") + std::string(100'000, 'x');
  on_loop_and_thread([&] {
    DisconnectedClient client;
    EXPECT_EQ(report("jinf_1", "complete_success", {base64_encode(large)}), 200);
  });
  EXPECT_EQ(progress(), "complete_success 1");
}

// Returns a lossless image that takes only 32 bytes, whatever its dimensions.
std::string blank_webp(uint32_t side) {
  std::string webp("RIFF\x18\0\0\0WEBPVP8L\x0c\0\0\0/....\x88\x88\x08\0\0\0\0", 32);
  uint32_t size_with_alpha = (side - 1) | (side - 1) << 14 | 1 << 28;
  return webp.replace(21, 4, reinterpret_cast<const char*>(&size_with_alpha), 4);
}

TEST_F(ImageStudio, TheImagesOfAReportShareOneBudget) {
  server.db.insert("generic_inference_jobs",
                   {{"token", "jinf_1"}, {"status", "pending"}, {"inference_category", "image_generation"}});
  EXPECT_EQ(report("jinf_1", "complete_success", {base64_encode(blank_webp(11500))}), 500);
  auto small = base64_encode(blank_webp(2000));
  EXPECT_EQ(report("jinf_1", "complete_success", {small, base64_encode(blank_webp(6600))}), 500);
  EXPECT_EQ(progress(), "pending 1");
  EXPECT_EQ(report("jinf_1", "complete_success", {small, base64_encode(make_picture(".bmp"))}), 200);
  EXPECT_EQ(newest("media_type, maybe_mime_type, maybe_frame_width, maybe_public_bucket_extension"),
            R"(["png", "image/bmp", 80, ".png"])");
}

TEST_F(ImageStudio, AReportMayContainSixteenImagesButNotThirty) {
  server.db.insert("generic_inference_jobs",
                   {{"token", "jinf_1"}, {"status", "pending"}, {"inference_category", "image_generation"}});
  EXPECT_EQ(report("jinf_1", "started", std::vector(16, base64_encode(blank_webp(2048)))), 200);
  EXPECT_EQ(progress(), "pending 16");
  EXPECT_EQ(report("jinf_1", "complete_success", std::vector(30, base64_encode(blank_webp(1)))), 500);
  EXPECT_THAT(progress(), testing::MatchesRegex("pending 3[2-9]"));
}

TEST_F(ImageStudio, SnapshotsStayOutOfTheLibrary) {
  auto png = make_picture(".png"), token = generate_random_uuid();
  EXPECT_THAT(snapshot(png, server.signed_in(ann), token).body,
              HasSubstr(R"({"success":true,"snapshot_media_token":"m_)"));
  EXPECT_EQ(object(), png);
  EXPECT_EQ(newest("maybe_title, is_intermediate_system_file, creator_set_visibility, maybe_public_bucket_prefix, "
                   "maybe_creator_user_token"),
            R"(["Snapshot", 1, "private", "snapshot_", "user_ann"])");
  EXPECT_EQ(snapshot(png, {}, token).body, R"({"BadInput":"invalid idempotency token"})");
  EXPECT_EQ(snapshot("words", {}).body, R"({"BadInput":"Could not determine mimetype for file"})");

  auto photo = make_geotagged_photo();
  EXPECT_EQ(snapshot(photo, {}, generate_random_uuid(), {{"maybe_visibility", "hidden"}}).status, 200);
  EXPECT_EQ(newest("creator_set_visibility"), R"(["hidden"])");
  remove_geotags_from_bytes(photo);
  EXPECT_EQ(object(), photo);
}

}  // namespace
