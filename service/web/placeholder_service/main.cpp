// Replaces the API server while it is down.
#include "lib/bootstrap/bootstrap.h"
#include "lib/easyenv/init.h"
#include "lib/log/log.h"
#include "service/web/placeholder_service/endpoints.h"

// Each TRY hands its error to main, so a wrong setting or an address that cannot be bound ends the
// program before it serves anything.
static Result<void> run() {
  init_all_with_default_logging("debug,http_server=info,http_server_common::request::get_request_ip=info");
  auto args = TRY(env_args());
  auto server = TRY(http::Server::bind({.address = args.bind_address,
                                        .workers = args.num_workers,
                                        .keep_alive = std::chrono::seconds(5),
                                        .head_timeout = std::chrono::seconds(5)},
                                       build_application(args)));
  log_info("Listening on {}", server.address());
  // Blocks until a signal arrives. After that run succeeds and the exit code is 0.
  http::run_until_signal(server);
  return {};
}

// Turns an error from run into exit code 1.
int main() { return exit_status_of(run()); }
