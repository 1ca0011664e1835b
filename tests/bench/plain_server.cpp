// lib/http_server with two routes: / answers at once, /wait after five seconds, as one that waits for a provider.
//   plain_server PORT THREADS
#include "lib/http_server/http_server.h"
#include "lib/runtime/runtime.h"

int main(int, char** arguments) {
  http::Router router;
  router.add({"GET", "/", [](http::Request&) {
                return http::Response{.headers = {{"Content-Type", "text/plain"}}, .body = "hello"};
              }});
  router.add({"GET", "/wait", [](http::Request&) {
                runtime::sleep_for(std::chrono::seconds(5));
                return http::Response{};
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
