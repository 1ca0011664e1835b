// Deletes the pods in kubectl's current namespace that have finished or failed, or that are pending or starting.
#include "cli/production/pod-reaper/delete_pods_threaded.h"
#include "cli/production/pod-reaper/list_pods.h"
#include "lib/bootstrap/bootstrap.h"
#include "lib/command_line/help.h"
#include "lib/easyenv/init.h"
#include "lib/log/log.h"
#include "lib/runtime/runtime.h"

// A failed listing ends the run before anything is deleted. Failures while deleting are only
// logged by the threads, so the run still ends with "Done!" and success.
static Result<void> run() {
  constexpr std::chrono::seconds countdown(3);
  init_all_with_default_logging(std::string(default_log_filter));
  log_info("pod-reaper");
  log_info("Clearing in {} seconds... (Last chance to cancel!)", countdown.count());
  // Waiting before the listing means that pods are chosen by their status after the countdown, not
  // before it.
  runtime::sleep_for(countdown);

  auto pods = TRY(list_pods());
  delete_pods_threaded(list_pods_to_delete(pods));
  log_info("Done!");
  return {};
}

static constexpr std::string_view help =
    "pod_reaper: deletes the pods of kubectl's current namespace that have finished or failed, and those that\n"
    "are pending or starting. It takes no arguments, and waits three seconds first.";

int main(int argc, char** argv) {
  end_on_stop_signals();
  // Has to come before run(), which doesn't look at the arguments and would start deleting.
  exit_if_help_requested(argc, argv, help);
  return exit_status_of(run());
}
