#include "lib/http_server/bind_or_exit.h"

#include <unistd.h>

namespace http {

Server bind_or_exit(ServerSettings settings, Handler handler) {
  auto address = settings.address;
  auto server = Server::bind(std::move(settings), std::move(handler));
  if (server) return *std::move(server);
  fmt::print(stderr, "FATAL: Failed to bind to address '{}': {}\n", address, server.error().display());
  fmt::print(stderr, "The address is likely already in use by another process.\n");
  std::fflush(stderr);
  _exit(1);  // exit() would destroy objects that other threads may be using
}

}  // namespace http
