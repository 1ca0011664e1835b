/*
 * Lists pods through kubectl, parses the table that it prints, and selects the names to delete by
 * status.
 */
#pragma once
#include <vector>

#include "lib/result/result.h"

// A row of `kubectl get pods`.
struct PodInfo {
  std::string name, ready, status, restarts, age;
};

Result<std::vector<PodInfo>> list_pods();
std::vector<PodInfo> parse_pod_status_output(std::string_view output);
std::vector<std::string> list_pods_to_delete(const std::vector<PodInfo>& pods);
