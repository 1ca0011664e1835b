// Tests requests whose session has ended, although the browser still has its cookie.
#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/time/time.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/upload_testing.h"
#include "tests/testing/media.h"

namespace {

class EndedSessions : public Uploads {
 protected:
  // Returns the cookie of a session that ended a moment ago, and that the cache still contains.
  http::Headers ended_session() {
    auto session = make_session(server.db, ann);
    auto browser = server.session_cookie(session);
    EXPECT_THAT(server.ask("GET", "/v1/session", browser).body, testing::HasSubstr(R"("logged_in":true)"));
    execute("UPDATE user_sessions SET deleted_at = NOW()");
    return browser;
  }
  bool deletes_cookie(const std::string& path, const http::Headers& browser, int status = 200) {
    auto response = server.ask("GET", path, browser);
    EXPECT_EQ(response.status, status);
    return std::ranges::any_of(response.headers.all("Set-Cookie"),
                               [](std::string_view cookie) { return cookie.starts_with("session=; "); });
  }
  http::Response create_prompt(const http::Headers& browser) {
    return server.ask("POST", "/v1/prompts/create", browser,
                      fmt::format(R"({{"uuid_idempotency_token":"{}"}})", generate_random_uuid()));
  }
  void execute(std::string_view sql) const { must(Transactor(server.db).execute(sql)); }

  const DateTime past = utc_now() - std::chrono::seconds(1);
};

TEST_F(EndedSessions, StoreNothingThatWouldBelongToNobody) {
  StandIn fal;
  fal.answer("POST", "/fal-ai/bytedance/seededit/v3/edit-image", {.body = R"({"request_id":"fal_1"})"});
  server.state->fal.base_url = fal.url();
  make_media_file(server.db, {{"media_type", "png"}}, MediaFileToken("m_fox"));
  const std::string common = R"({"success":false,"error_code":401,"error_code_str":"Unauthorized"})",
                    simple = R"({"success":false,"error_reason":"unauthorized"})", of_uploads = R"("NotAuthorized")";
  const auto picture = make_media({"-f", "lavfi", "-i", "color=size=8x8", "-frames:v", "1"}, "png");
  struct {
    std::string path, fields, refusal;  // a form with the picture, unless there are fields
    bool admits_programs = false;       // they find what they have stored by its token
  } cases[] = {
      {"prompts/create", R"("positive_prompt":"a fox")", common, true},
      {"generate/image/edit/seededit_3", R"("image_media_token":"m_fox")", common, true},
      {"animation/rerender/create", R"("video_source":"m_1","sd_model_token":"weight_1")", simple, true},
      {"media_files/upload/project/mood_board/new", "", common},
      {"media_files/upload/new_scene", "", of_uploads},
      {"media_files/upload/image", "", of_uploads},
      {"media_uploads/upload_image", "", of_uploads, true},
  };
  for (const auto& [path, fields, refusal, admits_programs] : cases) {
    SCOPED_TRACE(path);
    auto token = generate_random_uuid();
    auto send = [&](http::Headers browser) {
      if (fields.empty())
        return send_form("/v1/" + path, form_of({{"uuid_idempotency_token", token}}, File{"a.png", picture}), browser);
      return server.ask("POST", "/v1/" + path, browser,
                        fmt::format(R"({{"uuid_idempotency_token":"{}",{}}})", token, fields));
    };
    auto refused = send(ended_session());
    EXPECT_EQ(refused.status, 401);
    EXPECT_EQ(refused.body, refusal);
    const http::Headers program{{"Authorization", "Bearer zentile_api_1"}};
    if (!admits_programs) { EXPECT_EQ(send(program).body, refusal); }
    auto stored = send(admits_programs ? program : http::Headers());  // the idempotency token is still unused
    EXPECT_EQ(stored.status, 200) << stored.body;
  }
}

TEST_F(EndedSessions, LoseTheirCookie) {
  auto session_of = [&](Columns user, Columns session = {}) {
    return server.session_cookie(make_session(server.db, make_user(server.db, {.columns = user}), session));
  };
  auto staff = make_user(server.db, {.role = "mod"}),
       banned_staff = make_user(server.db, {.columns = {{"is_banned", true}}});
  struct {
    const char* session;
    http::Headers browser;
    bool has_ended;
  } cases[] = {
      {"none", {}, false},
      {"live", session_of({}), false},
      {"of a banned user", session_of({{"is_banned", true}}), false},
      {"of staff as the user", session_of({}, {{"maybe_impersonation_user_token", staff}}), false},
      {"of banned staff as the user", session_of({}, {{"maybe_impersonation_user_token", banned_staff}}), true},
      {"logged out", session_of({}, {{"deleted_at", past}}), true},
      {"expired", session_of({}, {{"expires_at", past}}), true},
      {"of a deleted account", session_of({{"user_deleted_at", past}}), true},
      {"unknown", server.session_cookie(UserSessionToken("session_none")), true},
  };
  for (const auto& [session, browser, has_ended] : cases) {
    SCOPED_TRACE(session);
    EXPECT_EQ(create_prompt(browser).status, has_ended ? 401 : 200);
    for (auto path : {"/v1/session", "/v1/app_state"}) EXPECT_EQ(deletes_cookie(path, browser), has_ended) << path;
  }
}

TEST_F(EndedSessions, AreDeletedIfTheSigningSecretWasReplaced) {
  HttpUserSessionManager before(*JwtSigner::from_secret("the secret before"), {});
  http::Headers browser{{"Cookie", "session=" + before.encode_session_payload("session_1", ann.text).value()}};
  EXPECT_TRUE(deletes_cookie("/v1/session", browser, 401));
  EXPECT_TRUE(deletes_cookie("/v1/app_state", browser, 500));
}

TEST_F(EndedSessions, AreNoLongerShownAsSignedInAfterARefusal) {
  auto browser = ended_session();
  EXPECT_FALSE(deletes_cookie("/v1/session", browser));  // the cache still contains the session
  EXPECT_EQ(create_prompt(browser).status, 401);
  EXPECT_TRUE(deletes_cookie("/v1/session", browser));
}

TEST_F(EndedSessions, AreOnlyRecognizedByTheDatabase) {
  auto session = make_session(server.db, ann);
  auto browser = server.session_cookie(session);
  auto key = RedisTtlCache::cache_key(RedisCacheKeys::session_record_user(session.text));
  must(server.state->redis.command("SET", key, "null"));
  EXPECT_FALSE(deletes_cookie("/v1/session", browser));

  execute("RENAME TABLE user_sessions TO elsewhere");
  EXPECT_FALSE(deletes_cookie("/v1/session", browser));
  EXPECT_EQ(create_prompt(browser).status, 500);
  execute("RENAME TABLE elsewhere TO user_sessions");
}

}  // namespace
