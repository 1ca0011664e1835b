#pragma once
// A fixture in which ann has 100,000 credits, and stand-ins for all providers accept every order. Providers can
// download the media files m_fox and m_owl (images), m_clip (a video), m_song and m_statue (a mesh).
#include "lib/random/random.h"
#include "lib/text/text.h"
#include "schema/buckets/bucket_paths/bucket_paths.h"
#include "schema/database/mysql_queries/stored_credential.h"
#include "schema/zentile_api_defs/omni_gen/responses.h"
#include "service/web/lumora_web/testing/two_users_test.h"
#include "tests/testing/rows_as_text.h"
#include "tests/testing/stand_in.h"

class UnifiedApiTest : public TwoUsersTest {
 protected:
  using Texts = std::vector<std::string>;

  UnifiedApiTest() {
    ServerState& state = *server.state;
    state.media_host = {cdn.url()};
    state.fal.base_url = fal.url() + "/queue?model=";  // one path for all of fal's models
    state.grok.base_url = state.world_labs.base_url = others.url();
    state.vezero = {{vezero.url(), "https://partner"}, {"regular", "whitelist", "ultra"}};

    fal.answer("POST", "/queue", with_new_id(R"({{"request_id":"{}"}})"));
    others.answer("POST", "/v1/videos/generations", with_new_id(R"({{"request_id":"{}"}})"));
    others.answer("POST", generate_world, with_new_id(R"({{"operation_id":"{}"}})"));
    vezero.answer(
        "POST", run_task,
        with_new_id(
            R"([{{"result":{{"data":{{"json":{{"taskId":"t","orderId":"{}","violationWarning":false}}}}}}}}])"));
    vezero.answer("POST", "/api/trpc/uploads.signedUploadUrl",
                  {.body = from_partner(quoted_text(vezero.url() + "/upload"))});
    vezero.answer("PUT", "/upload", http::Response{});

    for (auto name : {"fox", "owl"}) add_media(name, "png");
    add_media("clip", "mp4");
    add_media("song", "mp3");
    add_media("statue", "glb");
    make_wallet(server.db, ann, credits);
    server.db.insert("api_keys", {{"owner_user_token", ann}, {"api_key", mysql_queries::stored_credential("key_ann")}});
  }

  static std::string from_partner(std::string_view json) {
    return fmt::format(R"([{{"result":{{"data":{{"json":{}}}}}}}])", json);
  }
  // Sets the response to the next order, whichever provider gets it. Without this, orders are accepted.
  void answer_next(http::Response response) {
    std::lock_guard lock(mutex);
    next_answer = std::move(response);
  }

  static std::string path_of(const std::string& name, const std::string& type) {
    return bucket_paths::MediaFileBucketPath::from_object_hash(name, std::nullopt, "." + type).full_object_path();
  }
  void add_media(const std::string& name, const std::string& type, std::string bytes = "bytes") {
    make_media_file(server.db,
                    {{"media_type", type},
                     {"public_bucket_directory_hash", name},
                     {"maybe_public_bucket_prefix", std::optional<std::string>()},
                     {"maybe_public_bucket_extension", "." + type}},
                    MediaFileToken{"m_" + name});
    cdn.answer("GET", path_of(name, type), {.body = std::move(bytes)});
  }

  // Returns "ordered", or the error response. `fields` follow the idempotency token in the request.
  std::string post(const std::string& path, std::string_view fields, const http::Headers& who,
                   const std::string& token = generate_random_uuid()) {
    reply = ask("POST", path, who, fmt::format(R"({{"idempotency_token":"{}",{}}})", token, fields));
    return reply.starts_with('{') ? "ordered" : reply;
  }
  std::string generate(const std::string& kind, std::string_view fields) {
    return post("omni_gen/generate/" + kind, fields, as_ann);
  }
  // Returns the cost in credits, or the error response.
  std::string quote(const std::string& kind, std::string_view fields) {
    auto answer = ask("POST", "omni_gen/cost/" + kind, signed_out, fmt::format("{{{}}}", fields));
    auto cost = json::read<OmniGenCostResponse>(answer);
    return cost ? std::to_string(cost->cost_in_credits.value_or(0)) : answer;
  }

  // Returns the rows as text, with a dash for NULL.
  Texts rows(std::string_view columns, std::string_view table) { return rows_with_nulls(server.db, columns, table); }
  Texts jobs(std::string_view columns) { return rows(columns, "generic_inference_jobs"); }
  // Returns the credits that were charged since the last call.
  std::string charged() {
    auto before = std::exchange(credits, must(Transactor(server.db).fetch_one<int64_t>(
                                             "SELECT banked_credits FROM wallets WHERE owner_user_token = ?", ann)));
    return std::to_string(before - credits);
  }

  static constexpr auto run_task = "/api/trpc/workflow.runTask", generate_world = "/marble/v1/worlds:generate";
  StandIn cdn, fal, vezero, others;
  const http::Headers with_key{{"Authorization", "Bearer key_ann"}};
  std::string reply;  // the last response to post()

 private:
  std::function<http::Response(const ReceivedRequest&)> with_new_id(std::string_view body) {
    return [this, body](const ReceivedRequest&) {
      std::lock_guard lock(mutex);
      return std::exchange(next_answer, {})
          .value_or(http::Response{.body = fmt::format(fmt::runtime(body), generate_random_uuid())});
    };
  }

  std::mutex mutex;
  std::optional<http::Response> next_answer;
  int64_t credits = 100'000;
};
