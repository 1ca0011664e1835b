// Limits the number of model files in a folder by removing the least recently read ones.
#include "cli/production/model-cache-pruner/cli_args.h"
#include "cli/production/model-cache-pruner/prune.h"
#include "lib/bootstrap/bootstrap.h"
#include "lib/easyenv/logging.h"
#include "lib/log/log.h"
#include "lib/runtime/runtime.h"

int main(int argc, char** argv) {
  end_on_stop_signals();
  easyenv::init_env_logger("debug");
  log_info("model-cache-pruner");
  auto args = parse_cli_args(argc, argv);
  for (;; runtime::sleep_for(std::chrono::seconds(10))) prune(args);
}
