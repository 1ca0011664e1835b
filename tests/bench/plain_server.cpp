// lib/http_server with a few routes: / answers at once, /deep uses as much stack as queries and JSON do, /wait answers
// after five seconds, as one that waits for a provider, and /form takes an upload.
//   plain_server PORT THREADS
#include "lib/http_server/http_server.h"
#include "lib/runtime/runtime.h"

int main(int, char** arguments) {
  http::Router router;
  router.add({"GET", "/", [](http::Request&) {
                return http::Response{.headers = {{"Content-Type", "text/plain"}}, .body = "hello"};
              }});
  router.add({"GET", "/deep", [](http::Request&) {
                char stack[64 * 1024];
                memset(stack, 1, sizeof stack);
                asm volatile("" : : "r"(stack) : "memory");
                return http::Response{};
              }});
  router.add({"GET", "/wait", [](http::Request&) {
                runtime::sleep_for(std::chrono::seconds(5));
                return http::Response{};
              }});
  router.add({"POST", "/form", [](http::Request& request) {
                auto parts = request.read_form();
                if (!parts)
                  return http::Response{.status = parts.error().status(), .body = parts.error().message + "\n"};
                http::Response response;
                for (auto& part : *parts) response.body += fmt::format("{}: {} bytes\n", part.name, part.size);
                return response;
              }});
  http::ServerSettings settings;
  settings.address = std::string("127.0.0.1:") + arguments[1];
  settings.workers = atoi(arguments[2]);
  auto server = http::Server::bind(settings, router);
  if (!server) {
    fmt::print(stderr, "{}\n", server.error().message());
    return 1;
  }
  http::run_until_signal(*server);
}
