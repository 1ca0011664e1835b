#include "lib/bootstrap/bootstrap.h"
#include "service/web/lumora_web/http_server/serve.h"
#include "service/web/lumora_web/startup/setup_dependencies.h"

static Result<void> run() {
  auto container = TRY(
      bootstrap({.application_name = "lumora-web", .config_directories = {"configs/lumora_web"}, .with_dotenv = true}));
  auto state = TRY(setup_dependencies(container));
  return serve(*state);
}

int main() { return exit_status_of(run()); }
