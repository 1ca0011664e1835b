#include "lib/bootstrap/bootstrap.h"
#include "service/web/lumora_web/http_server/serve.h"
#include "service/web/lumora_web/startup/setup_dependencies.h"
#include "service/web/lumora_web/threads/background_tasks.h"

static Result<void> run() {
  auto container = TRY(bootstrap({.application_name = "lumora-web",
                                  .config_directories = {"configs/lumora_web"},
                                  .with_dotenv = true,
                                  .rejects_bad_dotenv = true}));
  // The state is never destroyed, because tasks that don't end in time may still use it.
  ServerState& state = *TRY(setup_dependencies(container)).release();
  BackgroundTasks tasks(state);
  return serve(state);
}

int main() { return exit_status_of(run()); }
