// How a job ends when fal reports its result or its failure.
#include <gmock/gmock.h>

#include "lib/files/filesys/filesys.h"
#include "lib/files/temporary_file.h"
#include "lib/hashing/hashing.h"
#include "lib/random/random.h"
#include "lib/s3/s3.h"
#include "schema/buckets/bucket_paths/bucket_paths.h"
#include "schema/database/mysql_queries/queries/generic_inference/insert_jobs.h"
#include "tests/end_to_end/running_server.h"
#include "tests/testing/eventually.h"
#include "tests/testing/media.h"
#include "tests/testing/stand_in.h"
#include "tools/servers/provider_stand_in/fal_stand_in.h"

namespace {

using testing::HasSubstr;

// The program that stands in for fal on developers' machines creates the deliveries. The test serves the result files.
class FalWebhook : public testing::Test {
 protected:
  // The server gets a key set that the test serves itself, so it accepts what `fal` signs and
  // nothing signed with other keys. This can stand in the constructor body because all members,
  // the server included, exist by then.
  FalWebhook() { server.state->fal_webhook_keys = FalWebhookKeys(file("/keys", fal.key_set())); }

  // Creates a pending job that fal knows as `fal_id`. The context row ties the job's prompt to the
  // picture `m_reference`, which serves as the cover of models that bring no picture. The
  // creator's address, visitor token and platform reappear in the rows of the stored files.
  InferenceJobToken insert_job(std::string fal_id) {
    db.insert("prompt_context_items", {{"prompt_token", "prompt_1"}, {"media_token", "m_reference"}});
    return must(mysql_queries::insert_generic_inference_job_for_fal_queue(
                    db, mysql_queries::FalJobCategory::Image,
                    {.uuid_idempotency_token = generate_random_uuid(),
                     .maybe_external_third_party_id = std::move(fal_id),
                     .creator_ip_address = "10.0.0.1",
                     .maybe_prompt_token = PromptToken("prompt_1"),
                     .maybe_creator_user_token = ann,
                     .maybe_creator_anonymous_visitor_token = AnonymousVisitorTrackingToken("avt_1"),
                     .maybe_debug_log_event_token = DebugLogEventToken("debug_log_1"),
                     .platform_type = PlatformType::Mcp}))
        .token;
  }
  std::string file(std::string path, std::string bytes) {
    provider.answer("GET", path, {.body = std::move(bytes)});
    return provider.url() + path;
  }
  http::ClientResponse send(http::ClientRequest request) { return must(http::fetch(request)); }
  // `rest` is pasted into the JSON object after a comma, so it must be one or more complete
  // members without the outer braces. The signature carries the current time, because the server
  // refuses old ones.
  http::ClientRequest delivery(std::string_view fal_id, std::string_view rest) {
    return fal.signed_delivery(server.url() + "/v1/webhooks/fal",
                               fmt::format(R"({{"request_id":"{}","gateway_request_id":"g",{}}})", fal_id, rest),
                               utc_now());
  }
  // Here `payload` is a whole JSON value, braces included, unlike `rest` above.
  http::ClientResponse deliver_result(std::string_view fal_id, std::string_view payload) {
    return send(delivery(fal_id, fmt::format(R"("status":"OK","payload":{})", payload)));
  }

  // JSON_ARRAY turns any number of columns into one string, so that a test can compare them in a
  // single expectation and still tell null from an empty text. The column list goes into the SQL
  // as it stands, so expressions such as `x IS NULL` work too.
  std::string job(const InferenceJobToken& token, std::string_view columns) {
    return must(Transactor(db).fetch_one<std::string>(
        fmt::format("SELECT JSON_ARRAY({}) FROM generic_inference_jobs WHERE token = ?", columns), token));
  }
  // Returns the columns of the stored files, in the order in which they were stored.
  std::vector<std::string> media_files(std::string_view columns) {
    // `m_reference` is left out because a test inserts that row itself. The indexes that the tests
    // use, such as `files[5]`, count only what the server stored.
    return must(Transactor(db).fetch_all<std::string>(
        fmt::format("SELECT JSON_ARRAY({}) FROM media_files WHERE token != 'm_reference' ORDER BY id", columns)));
  }

  // The order of these members matters. The thumbnail address needs the provider's URL, and both
  // environment variables must be set before the server is constructed. Destruction runs the other
  // way, so the provider still answers while the server shuts down.
  StandIn provider;
  FalStandIn fal = must(FalStandIn::create({}));
  SetEnvironment thumbnails{"THUMBNAIL_GENERATOR_API_URL", provider.url() + "/thumbnails"};
  // Kept far below the number of simultaneous deliveries in
  // HoldsNoDatabaseConnectionWhileItDownloads, which would prove nothing with a large pool.
  SetEnvironment few_connections{"MYSQL_MAX_CONNECTIONS", "3"};
  RunningServer server;
  TestDatabase& db = server.db;
  UserToken ann = make_user(db, {.username = "ann"});
};

// The three columns from which the path of a stored object in the bucket can be rebuilt.
struct StoredFile {
  std::string public_bucket_directory_hash, maybe_public_bucket_prefix, maybe_public_bucket_extension;
};

TEST_F(FalWebhook, StoresPicturesAndCompletesTheJob) {
  auto token = insert_job("fal_1");
  auto png = make_picture("png");
  auto first = file("/1.png", png), second = file("/2.webp", make_picture("webp"));
  // The first picture is declared as a JPEG but is a PNG, and the row expected below says
  // image/png, so the bytes decide and not the declaration. Nothing is registered for `/lost`, so
  // that download fails and two of three files remain.
  auto answer = deliver_result(
      "fal_1",
      fmt::format(R"({{"images":[{{"url":"{}","content_type":"image/jpeg"}},{{"url":"{}/lost"}},{{"url":"{}"}}]}})",
                  first, provider.url(), second));
  EXPECT_EQ(answer.status, 200);
  EXPECT_EQ(answer.body, R"({"success":true})");

  // A partial loss still counts as success towards fal, so this page is the only sign of the
  // missing picture.
  EXPECT_EQ(server.wait_for_pages(1).at(0).title,
            "Failure to download all images from FAL webhook: 2 out of 3 succeeded");

  // Both files share this description except for their number. The second was delivered as WebP
  // and is nevertheless expected as a PNG with the extension .png, so the server converts it.
  auto description = [&](std::string_view number) {
    return fmt::format(R"(["image", "png", "image/png", 80, 60, "{}", "prompt_1", "{}", "avt_1", "10.0.0.1", "mcp", )"
                       R"("public", "inference", "unknown", "zentile", {}, "zentile_", ".png"])",
                       token, ann, number);
  };
  EXPECT_THAT(media_files("media_class, media_type, maybe_mime_type, maybe_frame_width, maybe_frame_height, "
                          "maybe_source_job_token, maybe_prompt_token, maybe_creator_user_token, "
                          "maybe_creator_anonymous_visitor_token, creator_ip_address, platform_type, "
                          "creator_set_visibility, origin_category, origin_product_category, "
                          "maybe_generation_provider, maybe_creator_file_synthetic_id, maybe_public_bucket_prefix, "
                          "maybe_public_bucket_extension"),
              testing::ElementsAre(description("1"), description("2")));
  // Each element is a JSON array of a file's token and batch. It can therefore be compared
  // directly with the job's two result columns, which must name the first file and the batch of
  // both.
  auto files = media_files("token, maybe_batch_token");
  EXPECT_EQ(job(token, "on_success_result_entity_token, on_success_result_batch_token"), files[0]);
  EXPECT_THAT(files[1], HasSubstr("\"batch_g_"));
  EXPECT_EQ(job(token, "status, on_success_result_entity_type, successfully_completed_at IS NOT NULL"),
            R"(["complete_success", "media_file", true])");
  // Checksum and size match the delivered bytes, so a picture that is already a PNG is stored
  // unchanged.
  EXPECT_EQ(media_files("checksum_sha2, file_size_bytes")[0],
            fmt::format(R"(["{}", {}])", sha256_hash_bytes(png), png.size()));

  // No filter for `m_reference` is needed here, since this test never creates that media file. The
  // lowest id is the first picture.
  auto stored = must(Transactor(db).fetch_one<StoredFile>("SELECT * FROM media_files ORDER BY id LIMIT 1"));
  auto path = bucket_paths::MediaFileBucketPath::from_object_hash(
      stored.public_bucket_directory_hash, stored.maybe_public_bucket_prefix, stored.maybe_public_bucket_extension);
  auto setting = [](const char* name) { return std::string(std::getenv(name)); };
  // Reads the object back from the bucket itself, because a correct row alone wouldn't show that
  // the bytes arrived under the path that the row implies.
  auto bucket = must(s3::configure({.name = setting("PUBLIC_BUCKET_NAME"),
                                    .region = setting("REGION_NAME"),
                                    .endpoint = setting("S3_COMPATIBLE_ENDPOINT_URL"),
                                    .access_key = setting("ACCESS_KEY"),
                                    .secret_key = setting("SECRET_KEY")}));
  auto object = TemporaryFile::create().value();
  auto found = must(s3::get_object(bucket, path.full_object_path(), object.path()));
  EXPECT_EQ(found.headers.get("Content-Type"), "image/png");
  EXPECT_EQ(must(sha256_hash_file(object.path())), sha256_hash_bytes(png));

  // The delivery is logged under the event token that the job was created with. The LIKE pattern
  // works because `delivery` writes `request_id` as the first member.
  EXPECT_EQ(must(Transactor(db).fetch_one<std::string>(
                "SELECT JSON_ARRAY(event_token, debug_log_type, maybe_log_level, maybe_creator_user_token, "
                "message LIKE '{\"request_id\":\"fal_1\"%') FROM debug_logs")),
            fmt::format(R"(["debug_log_1", "fal_webhook", "info", "{}", true])", ann));
}

// A job is completed with the files that could be stored, and fal doesn't deliver its result again after that. So the
// server must retry the other files at once.
TEST_F(FalWebhook, RetriesFilesThatCouldNotBeStored) {
  // The 503 has to be registered before the file, so that the first request fails and the second
  // gets the bytes.
  auto file_at_second_try = [&](std::string path, std::string bytes) {
    provider.answer("GET", path, {.status = 503});
    return file(path, std::move(bytes));
  };
  const std::string png = make_picture("png"), glb = "glTF and more bytes";
  // The number is both the expected count of files and part of the job's id (`fal_3`, `fal_2`), so
  // every case needs a different one. In the first case, the files before and after the good one
  // fail once, in the second only the last.
  const std::pair<std::string, size_t> cases[] = {
      {fmt::format(R"("images":[{{"url":"{}"}},{{"url":"{}"}},{{"url":"{}"}}])", file_at_second_try("/1.png", png),
                   file("/2.png", png), file_at_second_try("/3.png", png)),
       3},
      {fmt::format(R"("model_glb":{{"url":"{}"}},"model_glb_pbr":{{"url":"{}"}})", file("/1.glb", glb),
                   file_at_second_try("/2.glb", glb)),
       2}};
  for (const auto& [payload, count] : cases) {
    auto fal_id = fmt::format("fal_{}", count);
    auto job = insert_job(fal_id);
    EXPECT_EQ(deliver_result(fal_id, "{" + payload + "}").status, 200);
    EXPECT_EQ(must(Transactor(db).fetch_one<size_t>("SELECT COUNT(*) FROM media_files WHERE maybe_source_job_token = ?",
                                                    job)),
              count);
  }
  // A failure that the second try repairs must not page anyone.
  EXPECT_EQ(server.wait_for_pages(0).size(), 0);
}

TEST_F(FalWebhook, LetsStaffFindJobsWhoseResultsAreNoLongerDelivered) {
  auto guide = must(filesys::file_read_bytes("docs/operations.md"));
  // Runs the query exactly as the operations guide prints it, so the guide can't drift away from
  // the schema unnoticed. The search finds `AS provider_id`, goes back to the nearest SELECT
  // before it and cuts at the next semicolon. The guide must keep these marks.
  auto query = guide.substr(guide.rfind("SELECT", guide.find("AS provider_id")));
  query.resize(query.find(';'));
  make_wallet(db, ann, 100, {}, WalletToken("wallet_ann"));
  // Inserts a job with the ledger entry of its charge, then applies `change`, which is the SET
  // list of an UPDATE. The entry's token takes 20 characters of the job's token, so that entries
  // don't collide.
  auto insert_charged_job = [&](std::string fal_id, bool is_refunded, std::string_view change) {
    auto job = insert_job(std::move(fal_id));
    db.insert("wallet_ledger_entries", {{"token", "wle_" + job.text.substr(5, 20)},
                                        {"wallet_token", "wallet_ann"},
                                        {"entry_type", "deduct_mixed"},
                                        {"credits_delta", -30},
                                        {"is_refunded", is_refunded},
                                        {"maybe_entity_ref", job}});
    must(Transactor(db).execute(fmt::format("UPDATE generic_inference_jobs SET {} WHERE token = ?", change), job));
    return job;
  };
  // The lost job is pending, two days old and not refunded. Each of the other three differs from
  // it in just one of these points, so dropping any one condition from the query would add a job
  // to the result.
  constexpr auto old = "created_at = NOW() - INTERVAL 2 DAY";
  auto lost = insert_charged_job("fal_1", false, old);
  insert_charged_job("fal_2", true, old);
  insert_charged_job("fal_3", false, "created_at = NOW()");
  insert_charged_job("fal_4", false, "created_at = NOW() - INTERVAL 2 DAY, status = 'complete_success'");
  EXPECT_THAT(must(Transactor(db).fetch_all<InferenceJobToken>(query)), testing::ElementsAre(lost));
}

TEST_F(FalWebhook, MeasuresVideosAndRequestsThumbnailsWithoutWaitingForThem) {
  auto token = insert_job("fal_1");
  // Shared ownership is needed because the handler belongs to the provider, a fixture member that
  // outlives the local variables of the test. The handler therefore copies the pointer.
  auto may_answer = std::make_shared<std::atomic<bool>>(false);
  provider.answer("POST", "/thumbnails", [=](auto&) {
    eventually([&] { return may_answer->load(); });
    return http::Response{};
  });
  // The first download yields bytes that are no video, so the server has to download the file
  // again. This is the second of the two downloads counted below.
  provider.answer("GET", "/film", {.body = "too early"});
  // A generated film of 64 by 48 pixels and 2 seconds, which must come back as 2000 milliseconds,
  // 64 and 48.
  auto url = file("/film", make_media({"-f", "lavfi", "-i", "testsrc=size=64x48:rate=10:duration=2"}, "mp4"));
  EXPECT_EQ(deliver_result("fal_1", fmt::format(R"({{"video":{{"url":"{}"}}}})", url)).status, 200);
  constexpr size_t all_requests = 5;  // for the keys, two downloads, and two thumbnails one after the other
  // The first thumbnail request is still held back, so the second can't have been sent and at most
  // four requests have arrived. That the delivery was answered already shows that it doesn't wait
  // for thumbnails.
  EXPECT_LT(provider.requests().size(), all_requests);
  EXPECT_THAT(job(token, "status"), HasSubstr("complete_success"));

  *may_answer = true;
  EXPECT_EQ(provider.wait_for_requests(all_requests).back().path, "/thumbnails");
  EXPECT_THAT(media_files("media_class, media_type, maybe_duration_millis, maybe_frame_width, maybe_frame_height"),
              testing::ElementsAre(R"(["video", "mp4", 2000, 64, 48])"));
}

TEST_F(FalWebhook, StoresEveryFormOfAModelWithItsCover) {
  auto token = insert_job("fal_1");
  // The cover of the later deliveries must exist as a media file, not only as a row in the
  // prompt's context.
  db.insert("media_files", {{"token", "m_reference"}, {"media_class", "image"}});
  std::string glb = "glTF and more bytes", ply = "ply\nformat ascii 1.0";
  // `/a` is offered twice, as `model_glb` and as `model_urls.glb`, but must be stored once.
  // `/lost` has no answer and leads to the page checked below.
  auto payload = fmt::format(
      R"({{"model_glb":{{"url":"{}"}},"model_glb_pbr":{{"url":"{}"}},"model_urls":{{"glb":{{"url":"{}"}},"base_model":{{"url":"{}"}}}},"thumbnail":{{"url":"{}"}}}})",
      file("/a", glb), file("/b", glb), provider.url() + "/a", provider.url() + "/lost",
      file("/cover", make_picture("png")));
  EXPECT_EQ(deliver_result("fal_1", payload).status, 200);
  // Two meshes come first and share a batch, then the cover. Only the first mesh refers to the
  // cover. The cover itself is hidden, marked as intermediate, and has neither job, batch nor
  // number, so it doesn't show up as a result.
  EXPECT_THAT(media_files("media_class, media_type, maybe_engine_category, creator_set_visibility, "
                          "is_intermediate_system_file, maybe_source_job_token IS NULL, maybe_batch_token IS NULL, "
                          "maybe_cover_image_media_file_token IS NULL, maybe_creator_file_synthetic_id"),
              testing::ElementsAre(R"(["mesh", "glb", "object", "public", 0, false, false, false, 1])",
                                   R"(["mesh", "glb", "object", "public", 0, false, false, true, 2])",
                                   R"(["image", "png", null, "hidden", 1, true, true, true, null])"));
  EXPECT_EQ(job(token, "on_success_result_entity_token"), media_files("token")[0]);
  auto page = server.wait_for_pages(1).at(0);
  EXPECT_EQ(page.title, "Failure to download model_urls.base_model GLB variant from FAL webhook");

  // A model without its own picture shows the one that it was generated from. A point cloud is stored as a splat.
  insert_job("fal_2");
  EXPECT_EQ(deliver_result("fal_2", fmt::format(R"({{"model_mesh":{{"url":"{}"}}}})", file("/c", ply))).status, 200);
  EXPECT_EQ(media_files("media_class, origin_product_category, maybe_cover_image_media_file_token").back(),
            R"(["splat", "world_gen", "m_reference"])");
  // Kept as a separate JSON object because the delivery for `fal_4` offers the same file again and
  // expects it to be skipped.
  auto obj = fmt::format(R"({{"url":"{}","file_name":"statue.obj"}})", file("/d", "v 0 0 0\nv 1 1 1"));
  auto of_obj = insert_job("fal_3");
  EXPECT_EQ(deliver_result("fal_3", fmt::format(R"({{"model_obj":{}}})", obj)).status, 200);
  EXPECT_EQ(media_files("media_class, media_type, maybe_engine_category, maybe_cover_image_media_file_token").back(),
            R"(["mesh", "obj", "object", "m_reference"])");
  EXPECT_EQ(job(of_obj, "on_success_result_entity_token"), media_files("token").back());

  // A mesh shows the picture that fal preprocessed, and doesn't need an OBJ file.
  auto of_mesh = insert_job("fal_4");
  payload =
      fmt::format(R"({{"model_mesh":{{"url":"{0}/a"}},"model_obj":{1},"preprocessed_image":{{"url":"{0}/cover"}}}})",
                  provider.url(), obj);
  EXPECT_EQ(deliver_result("fal_4", payload).status, 200);
  auto files = media_files("media_type, origin_product_category, creator_set_visibility");
  // Three files came from `fal_1` and one each from `fal_2` and `fal_3`, so the mesh is at index 5
  // and its cover at 6. An eighth file would mean that the OBJ had been stored too.
  ASSERT_EQ(files.size(), 7);
  EXPECT_EQ(files[5], R"(["glb", "unknown", "public"])");
  EXPECT_EQ(files[6], R"(["png", "world_gen", "hidden"])");
  EXPECT_EQ(media_files("maybe_cover_image_media_file_token")[5], media_files("token")[6]);
  EXPECT_EQ(job(of_mesh, "on_success_result_entity_token"), media_files("token")[5]);

  // Some deliveries name their models only in `model_urls`.
  auto of_urls = insert_job("fal_5");
  payload = fmt::format(
      R"({{"model_urls":{{"glb":{{"url":"{0}/a"}},"pbr_model":{{"url":"{0}/b"}}}},"rendered_image":{{"url":"{0}/cover"}}}})",
      provider.url());
  EXPECT_EQ(deliver_result("fal_5", payload).status, 200);
  files = media_files("token");
  // Two models and a cover follow the seven earlier files, at the indexes 7, 8 and 9. The first
  // model is the job's result and carries the cover.
  ASSERT_EQ(files.size(), 10);
  EXPECT_EQ(job(of_urls, "on_success_result_entity_token"), files[7]);
  EXPECT_EQ(media_files("maybe_cover_image_media_file_token")[7], files[9]);
}

TEST_F(FalWebhook, StoresSoundsAndPartsWhoseTypeOnlyTheDeliveryStates) {
  auto token = insert_job("fal_1");
  auto url = file("/unknown", "bytes that tell nothing");
  // All three entries share one URL whose bytes reveal no type. The sound's type comes from
  // `content_type`, the parts' types from their file names, where upper case as in `arm.FBX` must
  // work too.
  auto payload =
      fmt::format(R"({{"audio":{{"url":"{0}","content_type":"audio/mpeg","duration":2.5}},)"
                  R"("result_files":[{{"url":"{0}","file_name":"arm.FBX"}},{{"url":"{0}","file_name":"leg.obj"}}]}})",
                  url);
  EXPECT_EQ(deliver_result("fal_1", payload).status, 200);
  // The stated 2.5 seconds become 2500 milliseconds. The sound has no batch while the parts have
  // one, so the job takes its entity from the first row and its batch from the second.
  EXPECT_THAT(media_files("media_class, media_type, maybe_duration_millis, maybe_batch_token IS NULL"),
              testing::ElementsAre(R"(["audio", "mp3", 2500, true])", R"(["mesh", "fbx", null, false])",
                                   R"(["mesh", "obj", null, false])"));
  EXPECT_EQ(job(token, "on_success_result_entity_token"), media_files("token")[0]);
  EXPECT_EQ(job(token, "on_success_result_batch_token"), media_files("maybe_batch_token")[1]);

  // An empty file is an error even though the delivery states its type.
  auto nothing = fmt::format(R"({{"audio":{{"url":"{}","content_type":"audio/mpeg"}}}})", file("/nothing", ""));
  insert_job("fal_2");
  EXPECT_EQ(deliver_result("fal_2", nothing).status, 500);
  // The file name determines the type only for models.
  EXPECT_EQ(deliver_result("fal_2", fmt::format(R"({{"video":{{"url":"{}","file_name":"a.glb"}}}})", url)).status, 500);
}

TEST_F(FalWebhook, RecordsWhyFalRejectedAJob) {
  auto token = insert_job("fal_1");
  auto refusal =
      R"("status":"ERROR","error":"Unprocessable","payload":{"detail":[{"msg":" No faces ","type":"face_detection_error"}]})";
  EXPECT_EQ(send(delivery("fal_1", refusal)).status, 200);
  // The reason shown to users is trimmed, while the internal one keeps the spaces of fal's
  // message. The raw strings need the `~` delimiter because their text contains a parenthesis
  // followed by a quotation mark.
  EXPECT_EQ(job(token, "status, failure_reason, frontend_failure_category, internal_debugging_failure_reason"),
            R"~(["complete_failure", "No faces", "face_not_detected", )~"
            R"~("FAL request_id=fal_1, top_level_error=Some(\"Unprocessable\"), )~"
            R"~(error_type=Some(FaceDetectionError), message=Some(\" No faces \")"])~");

  // A result is accepted after a failure, but not a failure after a result.
  auto payload = fmt::format(R"({{"image":{{"url":"{}"}}}})", file("/1.png", make_picture("png")));
  EXPECT_EQ(deliver_result("fal_1", payload).status, 200);
  EXPECT_EQ(send(delivery("fal_1", refusal)).status, 200);
  // The result has also cleared the earlier failure reason. The late refusal is answered with 200
  // but changes nothing.
  EXPECT_EQ(job(token, "status, failure_reason"), R"(["complete_success", null])");
}

TEST_F(FalWebhook, KeepsOurApiKeyOutOfStoredErrors) {
  auto token = insert_job("fal_1");
  // The key stands in two fields, of which only `msg` reaches the job, while the log holds both.
  // So both places must be checked.
  auto refusal = fmt::format(R"("status":"ERROR","payload":{{"detail":[{{"msg":"Bad key {0}","input":"{0}"}}]}})",
                             server.state->openai_api_key);
  EXPECT_EQ(send(delivery("fal_1", refusal)).status, 200);
  EXPECT_EQ(job(token, "failure_reason"), R"(["Bad key ..."])");
  EXPECT_THAT(must(Transactor(db).fetch_one<std::string>("SELECT message FROM debug_logs")),
              HasSubstr(R"({"msg":"Bad key ...","input":"..."})"));

  // Now the key is a text that occurs in the file's URL. If the server masked the delivery before
  // using it rather than only what it stores, it would request a wrong path and the download would
  // fail.
  server.state->openai_api_key = "png";
  auto payload = fmt::format(R"({{"image":{{"url":"{}"}}}})", file("/1.png", make_picture("png")));
  EXPECT_EQ(deliver_result("fal_1", payload).status, 200);
}

TEST_F(FalWebhook, KeepsTheJobForAnotherDeliveryWhenOneFails) {
  auto token = insert_job("fal_1");
  // The first answer is for the first delivery, the second for its repetition. As no file was
  // stored, the server doesn't try again at once here. Otherwise it would already get the picture
  // and answer 200.
  provider.answer("GET", "/1.png", {.status = 503});
  provider.answer("GET", "/1.png", {.body = make_picture("png")});
  auto payload = fmt::format(R"({{"images":[{{"url":"{}/1.png"}}]}})", provider.url());
  EXPECT_EQ(deliver_result("fal_1", payload).status, 500);
  EXPECT_EQ(job(token, "status"), R"(["pending"])");
  // The page names the request and the cause, here the status of the failed download.
  auto page = server.wait_for_pages(1).at(0);
  EXPECT_EQ(page.title, "FAL webhook processing failed (request_id: fal_1)");
  EXPECT_EQ(page.third_party_id, "fal_1");
  EXPECT_THAT(*page.description, HasSubstr("503"));

  EXPECT_EQ(deliver_result("fal_1", payload).status, 200);
  // Exactly one file shows that the failed delivery left no row behind.
  auto files = media_files("token");
  ASSERT_EQ(files.size(), 1);
  EXPECT_EQ(job(token, "on_success_result_entity_token"), files[0]);
}

TEST_F(FalWebhook, StoresAResultOnceHoweverOftenItIsDelivered) {
  constexpr int deliveries = 5;
  auto token = insert_job("fal_1");
  auto received = [&] { return must(Transactor(db).fetch_one<int>("SELECT COUNT(*) FROM debug_logs")); };
  // Each download blocks until the log holds all five deliveries. Thus no delivery can finish
  // before the others have arrived, and they really compete for the job.
  provider.answer("GET", "/slow.png", [&, bytes = make_picture("png")](auto&) {
    eventually([&] { return received() == deliveries; });
    return http::Response{.body = bytes};
  });
  auto payload = fmt::format(R"({{"images":[{{"url":"{0}/slow.png"}},{{"url":"{0}/slow.png"}}]}})", provider.url());
  std::vector<std::jthread> threads;
  for (int i = 0; i < deliveries; ++i)
    threads.emplace_back([&] { EXPECT_EQ(deliver_result("fal_1", payload).status, 200); });
  // Destroying the threads joins them, so all answers are in before the files are counted. The
  // payload lists the same picture twice, which gives two files, where five independent runs would
  // give ten.
  threads.clear();
  EXPECT_EQ(media_files("token").size(), 2);

  // An old, fixed time makes it visible if the sixth delivery touches the row, even when it writes
  // the same tokens again.
  must(Transactor(db).execute("UPDATE generic_inference_jobs SET updated_at = '2026-01-01'"));
  auto before = job(token, "on_success_result_entity_token, on_success_result_batch_token, updated_at, retry_at");
  EXPECT_EQ(deliver_result("fal_1", payload).status, 200);
  EXPECT_EQ(job(token, "on_success_result_entity_token, on_success_result_batch_token, updated_at, retry_at"), before);
  EXPECT_EQ(media_files("token").size(), 2);
}

TEST_F(FalWebhook, WaitsForADeliveryAtAnotherServerButNotForADeadOne) {
  auto token = insert_job("fal_1");
  auto execute = [&](std::string_view sql) { must(Transactor(db).execute(sql)); };
  // A `retry_at` in the future marks the job as being handled by another server. The delivery must
  // wait until that time has passed, after which the other server counts as dead.
  execute("UPDATE generic_inference_jobs SET retry_at = NOW() + INTERVAL 1 MINUTE");
  auto payload = fmt::format(R"({{"image":{{"url":"{}"}}}})", file("/1.png", make_picture("png")));
  // A jthread joins in its destructor, so a failing ASSERT below can leave the test early without
  // terminating the program.
  std::jthread delivery([&] { EXPECT_EQ(deliver_result("fal_1", payload).status, 200); });
  // The log entry tells that the delivery has reached the server and is past the signature check,
  // which makes the request for the keys.
  ASSERT_TRUE(eventually([&] { return must(Transactor(db).fetch_one<bool>("SELECT COUNT(*) FROM debug_logs")); }));

  // Meanwhile, the database is interrupted.
  execute("RENAME TABLE generic_inference_jobs TO out_of_reach");
  // Gives the waiting delivery time to run into the missing table. It must go on waiting rather
  // than fail.
  std::this_thread::sleep_for(std::chrono::milliseconds(1500));
  execute("RENAME TABLE out_of_reach TO generic_inference_jobs");
  EXPECT_EQ(job(token, "status"), R"(["pending"])");
  EXPECT_EQ(provider.requests().size(), 1);  // for the keys

  // Ends the other server's claim now instead of after a minute. The waiting delivery then takes
  // over, completes the job and clears `retry_at`.
  execute("UPDATE generic_inference_jobs SET retry_at = NOW()");
  delivery.join();
  EXPECT_EQ(job(token, "status, retry_at"), R"(["complete_success", null])");
  EXPECT_EQ(server.wait_for_pages(0).size(), 0);
}

TEST_F(FalWebhook, AStoppingServerRejectsDeliveriesThatWait) {
  insert_job("fal_1");
  must(Transactor(db).execute("UPDATE generic_inference_jobs SET retry_at = NOW() + INTERVAL 1 MINUTE"));
  std::jthread delivery([&] { EXPECT_EQ(deliver_result("fal_1", "{}").status, 503); });
  // Stopping the server before the delivery has arrived would test a refused connection instead of
  // a waiting delivery.
  ASSERT_TRUE(eventually([&] { return must(Transactor(db).fetch_one<bool>("SELECT COUNT(*) FROM debug_logs")); }));
  server.stop();
  delivery.join();
  EXPECT_EQ(server.wait_for_pages(0).size(), 0);
}

TEST_F(FalWebhook, HoldsNoDatabaseConnectionWhileItDownloads) {
  constexpr int jobs = 20;
  // No download responds before all have been requested, and there are more of them than database connections.
  std::atomic<int> requested = 0;
  // The first handler that gives up sets this flag and thereby releases the others, so a failure
  // costs one timeout and not one per job.
  std::atomic<bool> waited_in_vain = false;
  provider.answer("GET", "/slow.png", [&, bytes = make_picture("png")](auto&) {
    ++requested;
    if (!eventually([&] { return requested >= jobs || waited_in_vain; })) waited_in_vain = true;
    return http::Response{.body = bytes};
  });
  std::vector<std::thread> deliveries;
  for (int i = 0; i < jobs; ++i) {
    // The job is inserted before its thread starts, so the delivery can't arrive for an unknown
    // job.
    insert_job(fmt::format("fal_{}", i));
    deliveries.emplace_back([&, i] {
      auto payload = fmt::format(R"({{"image":{{"url":"{}/slow.png"}}}})", provider.url());
      EXPECT_EQ(deliver_result(fmt::format("fal_{}", i), payload).status, 200);
    });
  }
  for (auto& delivery : deliveries) delivery.join();
  EXPECT_FALSE(waited_in_vain);
  // NULL isn't counted by COUNT(DISTINCT), so 20 means that every job has a result and no two jobs
  // share one.
  EXPECT_EQ(must(Transactor(db).fetch_one<int>(
                "SELECT COUNT(DISTINCT on_success_result_entity_token) FROM generic_inference_jobs")),
            jobs);
}

TEST_F(FalWebhook, RejectsUnusableDeliveries) {
  auto token = insert_job("fal_1");
  auto url = server.url() + "/v1/webhooks/fal";
  std::string failure = R"({"request_id":"fal_1","gateway_request_id":"g","status":"ERROR"})";
  // Has keys of its own, which the server never gets to see, so its signatures are well formed but
  // wrong.
  auto impostor = must(FalStandIn::create({}));
  EXPECT_EQ(send({.method = "POST", .url = url, .body = failure}).status, 401);
  EXPECT_EQ(send(impostor.signed_delivery(url, failure, utc_now())).status, 401);
  // The signature is genuine but six minutes old, so only its age can cause the rejection.
  EXPECT_EQ(send(fal.signed_delivery(url, failure, utc_now() - std::chrono::minutes(6))).status, 401);
  // One byte more than 256 KiB (262,144), with a valid signature, so only the size can cause the
  // rejection.
  EXPECT_EQ(send(fal.signed_delivery(url, std::string(262'145, ' '), utc_now())).status, 413);

  // This job exists but belongs to another third party, so its id must not be found through fal's
  // webhook.
  db.insert("generic_inference_jobs",
            {{"maybe_external_third_party", "beeble"}, {"maybe_external_third_party_id", "b1"}});
  for (auto unknown : {"fal_2", "b1"}) EXPECT_EQ(deliver_result(unknown, "{}").status, 404);
  EXPECT_EQ(deliver_result("fal_1", R"({"seed":7})").status, 200);  // nothing to store
  EXPECT_EQ(server.wait_for_pages(0).size(), 0);

  // All of these are signed correctly and fail only afterwards: the first lacks required members,
  // the second isn't UTF-8, and the third reports that fal couldn't include the payload.
  std::pair<std::string, std::string> cases[] = {
      {"{\"request_id\":\"fal_1\"}", "FAL webhook parse failure: JSON parse failed"},
      {"\xff", "FAL webhook parse failure: UTF-8 decode failed"},
      {R"({"request_id":"fal_1","gateway_request_id":"g","status":"OK","payload_error":"too large"})",
       "FAL webhook processing failed (request_id: fal_1)"}};
  for (size_t i = 0; i < std::size(cases); ++i) {
    EXPECT_EQ(send(fal.signed_delivery(url, cases[i].first, utc_now())).status, 500);
    // Pages add up over the cases, so case `i` waits for `i + 1` pages and reads the last. This
    // relies on the check above that none has been sent before.
    EXPECT_EQ(server.wait_for_pages(i + 1).at(i).title, cases[i].second);
  }

  // Without keys the server can't judge any signature, so even the impostor gets a 500 and not a
  // 401. The job is still pending after all of these deliveries.
  server.state->fal_webhook_keys = FalWebhookKeys(provider.url() + "/unavailable");
  EXPECT_EQ(send(impostor.signed_delivery(url, failure, utc_now())).status, 500);
  EXPECT_EQ(job(token, "status"), R"(["pending"])");
}

}  // namespace
