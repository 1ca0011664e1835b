/*
 * Greets visitors of the root path with a small HTML page that links to the community chat and
 * names the host that has answered.
 */
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/state/server_state.h"

http::Response get_root_handler(Call& call) {
  auto page = fmt::format(
      R"( <h1>hello!</h1> <p>Are you looking for an API? <a href="{}">Join our Discord!</a></p> )"
      R"(<p>Maybe you want to work with us? We can pay! Get in touch!</p> <p><em>lumora-web instance: {}</em></p> )",
      call.server.env_config.community_chat_url, call.server.hostname);
  return {.headers = {{"Content-Type", "text/html; charset=utf-8"}}, .body = std::move(page)};
}
