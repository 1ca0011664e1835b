#pragma once
// Runs the server's endpoints in the process of a test, with a separate database and cache:
//
//   TestServer server;
//   auto ann = make_user(server.db);
//   auto response = server.ask("POST", "/v1/prompts/create", server.signed_in(ann), R"({"text":"a fox"})");
#include "lib/easyenv/dotenv.h"
#include "service/web/lumora_web/http_server/routes/route_table.h"
#include "service/web/lumora_web/startup/setup_dependencies.h"
#include "tests/testing/rows.h"
#include "tests/testing/support.h"
#include "tests/testing/test_redis.h"

class TestServer {
 public:
  TestDatabase db;
  const std::string redis_url = test_redis_url();
  std::unique_ptr<ServerState> state = set_up();

  // Returns the headers of a browser in which the user is logged in.
  http::Headers signed_in(const UserToken& user) const { return session_cookie(make_session(db, user)); }
  http::Headers session_cookie(const UserSessionToken& session) const {
    auto payload = must(state->session_cookies.encode_session_payload(session.text, "user_any"));
    return {{"Cookie", fmt::format("session={}", payload)}};
  }

  // Returns the headers of a browser in which nobody is logged in.
  http::Headers visitor(const AnonymousVisitorTrackingToken& token) const {
    auto cookie = state->visitor_cookies.make_new_cookie_with_apriori_token(token, {}).value();
    return {{"Cookie", fmt::format("{}={}", cookie.name, cookie.value)}};
  }

  http::Response ask(std::string method, std::string target, http::Headers headers = {}, std::string body = {},
                     runtime::Clock::time_point began = runtime::Clock::now()) {
    http::Request request;
    request.began = began;
    request.method = std::move(method);
    request.path = target.substr(0, target.find('?'));
    request.query = target.substr(std::min(target.size(), request.path.size() + 1));
    request.target = std::move(target);
    request.headers = std::move(headers);
    if (!body.empty() && !request.header("Content-Type")) request.headers.add("Content-Type", "application/json");
    request.given_body = std::move(body);
    return router_(request);
  }

 private:
  std::unique_ptr<ServerState> set_up() const {
    must(load_dotenv("configs/lumora_web/lumora-web.development.env"));
    SetEnvironment mysql("MYSQL_URL", db.url()), redis("REDIS_0_URL", redis_url);
    return must(setup_dependencies({.hostname = "test-host"}));
  }

  http::Router router_ = endpoint_router(*state);
};
