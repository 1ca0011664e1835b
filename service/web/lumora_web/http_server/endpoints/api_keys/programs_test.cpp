// Programs use their API key not only to generate media, but also to upload files and to watch jobs.
#include "schema/database/mysql_queries/stored_credential.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/upload_testing.h"
#include "tests/testing/media.h"
#include "tests/testing/support.h"

namespace {

using testing::HasSubstr;

class ProgramWithKey : public Uploads {
 protected:
  ProgramWithKey() {
    // The table holds the key in the form that stored_credential gives it, while the requests send
    // the plain "key_ann".
    server.db.insert("api_keys", {{"owner_user_token", ann}, {"api_key", mysql_queries::stored_credential("key_ann")}});
  }
  // Each upload has a new idempotency token, so the tests' uploads aren't taken for repeats of one
  // another. The spaces around the title are deliberate: they show which kinds of upload trim it.
  http::Response bring(std::string kind, std::string bytes, const http::Headers& headers) {
    auto form = form_of({{"uuid_idempotency_token", generate_random_uuid()}, {"maybe_title", " t "}},
                        File{"f", std::move(bytes)});
    return send_form("/v1/omni_api/upload/" + kind, form, headers);
  }
  http::Response status(std::string path, const http::Headers& headers) {
    return server.ask("GET", "/v1/omni_api/job_status/" + path, headers);
  }

  // Matches the row that the constructor inserts. Requests with these headers act for Ann without
  // any session cookie.
  const http::Headers with_key{{"Authorization", "Bearer key_ann"}};
};

TEST_F(ProgramWithKey, UploadsForItsOwner) {
  // Each case has the last part of the endpoint's path, the file, and the end of the row expected
  // in the database. Audio and video are stored with the title "t" and a duration of 1000 ms for
  // their one second. Images keep " t " and have no duration.
  std::tuple<std::string, std::string, std::string> cases[] = {
      {"audio", make_media({"-f", "lavfi", "-i", "sine=duration=1"}, ".wav"), R"("wav", "t", "aud_", 1000])"},
      {"image", make_picture(".png"), R"("png", " t ", "image_", null])"},
      {"video", make_media({"-f", "lavfi", "-i", "testsrc=size=80x60:duration=1"}, ".mov"),
       R"("mov", "t", "video_", 1000])"},
  };
  for (const auto& [kind, bytes, stored] : cases) {
    // Ann's own web session is refused, so these endpoints accept only the key even from the same
    // user.
    EXPECT_EQ(bring(kind, bytes, server.signed_in(ann)).body,
              R"({"NotAuthorizedVerbose":"invalid or missing API key"})");
    EXPECT_THAT(bring(kind, bytes, with_key).body, HasSubstr(R"({"success":true,"media_file_token":"m_)"));
    // The stored object has the same bytes as the upload, so the file was not converted on the
    // way.
    EXPECT_TRUE(object() == bytes);
    // The file is public, whatever the owner prefers on the web site.
    EXPECT_EQ(newest("maybe_creator_user_token, creator_set_visibility, media_type, maybe_title, "
                     "maybe_public_bucket_prefix, maybe_duration_millis"),
              R"(["user_ann", "public", )" + stored);
  }
}

TEST_F(ProgramWithKey, SeesLessOfAJobThanTheWebSite) {
  // The keepalive flag matters for the check on Redis below. The worker is set although the
  // expected reply does not list it among the fields before media_links.
  server.db.insert("generic_inference_jobs",
                   {{"token", "jinf_1"},
                    {"status", "complete_success"},
                    {"inference_category", "image_generation"},
                    {"on_success_result_entity_type", "media_file"},
                    {"on_success_result_entity_token", make_media_file(server.db, {}, MediaFileToken("m_fox"))},
                    {"assigned_worker", "gpu"},
                    {"is_keepalive_required", true}});
  // Only the beginning is compared, up to the links to the media. The complete state is reused
  // further down.
  auto one = status("job/jinf_1", with_key).body;
  EXPECT_THAT(one, testing::StartsWith(one_line(R"({"success":true,"state":{"job_token":"jinf_1","request":{
      "inference_category":"image_generation","maybe_prompt_token":null,"maybe_model_type":null,"maybe_model_token":null},
      "status":{"status":"complete_success","maybe_first_started_at":null,"maybe_failure_category":null,
      "progress_percentage":100},"maybe_result":{"entity_type":"media_file","entity_token":"m_fox","media_links":{)")));
  // Asking for the status also marks the job as still wanted, by setting this key.
  EXPECT_EQ(must(server.state->redis.command("GET", "genericInferenceKeepAlive:jinf_1")).text(), "1");

  // Cuts the state out of the single reply, from its opening brace on. pop_back then drops the
  // last brace, which closes the outer object and not the state.
  auto state = one.substr(one.find(R"({"job_token")"));
  state.pop_back();
  // The plus sign decodes to a space, so the third token is " jinf_1". The reply has one state for
  // it and the first token together, and skips "None" and the unknown jinf_2.
  EXPECT_EQ(status("batch?tokens=jinf_1&tokens=None&tokens=+jinf_1&tokens=jinf_2", with_key).body,
            R"({"success":true,"job_states":[)" + state + "]}");
  // An unknown job is an error when asked for alone, although a batch just leaves it out. A batch
  // without tokens is a bad request.
  EXPECT_EQ(status("job/jinf_2", with_key).status, 404);
  EXPECT_EQ(status("batch", with_key).status, 400);
  // Both forms of the status endpoint refuse the web session of the user whose key works.
  for (auto path : {"job/jinf_1", "batch?tokens=jinf_1"}) EXPECT_EQ(status(path, server.signed_in(ann)).status, 401);
}

}  // namespace
