#pragma once
// A fixture with a server and the users ann and ben. Requests are sent as one of them, or without a session.
#include <gmock/gmock.h>

#include "service/web/lumora_web/testing/test_server.h"

class TwoUsersTest : public testing::Test {
 protected:
  TwoUsersTest() { server.state->media_host = {"https://cdn", true}; }

  struct Refusal {
    std::optional<std::string> message, error_reason;
  };
  // Returns the body of the response or, for an error, its status and reason: "404", "400 name is empty".
  std::string ask(std::string method, const std::string& path, const http::Headers& who, std::string body = {}) {
    return ask_at(std::move(method), "/v1/" + path, who, std::move(body));
  }
  std::string ask_at(std::string method, std::string whole_path, const http::Headers& who, std::string body = {}) {
    auto response = server.ask(std::move(method), std::move(whole_path), who, std::move(body));
    if (response.status == 200) return response.body;
    auto refusal = json::read<Refusal>(response.body).value_or(Refusal{});
    auto reason = refusal.message ? refusal.message : refusal.error_reason;
    return fmt::format("{}{}{}", response.status, reason ? " " : "", reason.value_or(""));
  }
  template <class Reply>
  Reply ask_for(std::string method, const std::string& path, const http::Headers& who, std::string body = {}) {
    return must(json::read<Reply>(ask(std::move(method), path, who, std::move(body))));
  }

  TestServer server;
  const UserToken ann = make_user(server.db, {.username = "ann"}), ben = make_user(server.db, {.username = "ben"});
  const http::Headers as_ann = server.signed_in(ann), as_ben = server.signed_in(ben), signed_out;
};
