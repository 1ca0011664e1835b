#pragma once
// Logs how much memory the container uses, to help with choosing the concurrency.
#include <filesystem>

#include "lib/jobs_common/stop_flag.h"

struct MemoryUsage {
  uint64_t current_bytes;
  std::optional<uint64_t> peak_bytes, limit_bytes;

  bool is_near_limit() const;  // true at 80 percent or more
};
// Reads the files of a control group (cgroup version 2).
std::optional<MemoryUsage> read_memory_usage(const std::filesystem::path& control_group);

// Logs a line every ten seconds, until the flag is set or there is nothing to read.
void monitor_memory(size_t configured_concurrency, const StopFlag& stop_flag);
