/*
 * Passes all names of a batch to a single kubectl command. An error means that the command
 * couldn't be run or that its output isn't UTF-8.
 */
#include "cli/production/pod-reaper/delete_pods.h"

#include "lib/log/log.h"
#include "lib/process/process.h"
#include "lib/text/utf8.h"

Result<void> delete_pod_batch(const std::vector<std::string>& names) {
  log_info("Deleting batch of {} pods", names.size());
  process::Command command{.arguments = {"kubectl", "delete", "pods"}};
  command.arguments.insert(command.arguments.end(), names.begin(), names.end());
  auto ended = TRY(process::run(command));
  if (!is_utf8(ended.output)) return fail("the output of kubectl is not UTF-8");
  return {};
}
