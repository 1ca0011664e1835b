// Stands in for the outside providers where nobody has their keys: on a developer's machine.
#include "lib/bootstrap/bootstrap.h"
#include "lib/easyenv/env.h"
#include "lib/easyenv/init.h"
#include "lib/http_server/bind_or_exit.h"
#include "tools/servers/provider_stand_in/fal_stand_in.h"

static Result<void> run() {
  init_all_with_default_logging("info");
  auto fal = TRY(FalStandIn::create({.api_key = TRY(get_env_string_required("FAL_API_KEY"))}));
  auto server =
      http::bind_or_exit({.address = TRY(get_env_string_required("BIND_ADDRESS")), .workers = 2}, std::move(fal));
  http::run_until_signal(server);
  return {};
}

int main() { return exit_status_of(run()); }
