/*
 * Runs `kubectl get pods`, turns its table into rows, and picks the names whose status is on a
 * fixed list. Parsing and choosing are separate from running the command, so they also work on any
 * text in the same format.
 */
#include "cli/production/pod-reaper/list_pods.h"

#include <re2/re2.h>

#include <ranges>

#include "lib/log/log.h"
#include "lib/process/process.h"
#include "lib/reflect/words.h"
#include "lib/text/text.h"
#include "lib/text/utf8.h"

// Statuses must match in full, including case. Init:1/2 is listed but Init:0/1 isn't, so a pod
// still in its only init container is kept.
static constexpr auto deletable_statuses =
    words("Error", "Evicted", "Completed", "OOMKilled", "Init:ErrImagePull", "ErrImagePull", "CrashLoopBackOff",
          "ContainerStatusUnknown", "Init:ContainerStatusUnknown", "Init:OOMKilled", "Init:ImagePullBackOff",
          "NodeAffinity", "NodeShutdown", "OutOfnvidia.com/gpu", "Terminated", "Init:Error", "UnexpectedAdmissionError",
          "Terminating", "Init:1/2", "Init:1/3", "Init:2/3", "Pending", "PodInitializing");

Result<std::vector<PodInfo>> list_pods() {
  log_info("pod-reaper");
  auto listed = TRY(process::run({.arguments = {"kubectl", "get", "pods"}}));
  if (!listed.is_success())
    return fail(fmt::format("kubectl get pods failed ({}): {}", listed.status(), trim(listed.error_output)));
  if (!is_utf8(listed.output)) return fail("the output of kubectl is not UTF-8");
  return parse_pod_status_output(listed.output);
}

// Skips lines with fewer than five columns, such as a short notice or the empty end. The pattern
// tries the long form of the restarts first; otherwise "3 (2m ago)    5h" would give 3 restarts
// and the age "(2m".
std::vector<PodInfo> parse_pod_status_output(std::string_view output) {
  // The column with the restarts may contain "3 (2m ago)".
  static const RE2 LIST_POD_REGEX(R"((\S+)\s+(\S+)\s+(\S+)\s+(\d+\s\(\S+ ago\)|\S+)\s+(\S+).*)");
  std::vector<PodInfo> pods;
  for (auto line : std::views::split(output, '\n')) {
    PodInfo pod;
    if (RE2::PartialMatch({line.data(), line.size()}, LIST_POD_REGEX, &pod.name, &pod.ready, &pod.status, &pod.restarts,
                          &pod.age))
      pods.push_back(std::move(pod));
  }
  // The titles are five words as well, so they match like a pod. If nothing matched there is no
  // first row, and erasing it would be undefined behaviour.
  if (!pods.empty()) pods.erase(pods.begin());  // the column titles
  return pods;
}

// Only the status counts, not the age or the restarts, so a pod that became Pending a second ago
// is chosen too.
std::vector<std::string> list_pods_to_delete(const std::vector<PodInfo>& pods) {
  std::vector<std::string> names;
  for (const auto& pod : pods)
    if (std::ranges::count(deletable_statuses, pod.status)) names.push_back(pod.name);
  return names;
}
