/*
 * Logs the memory usage of the container every 10 seconds until the stop flag is set, as a warning
 * if it is near the limit. If the current usage can't be read, the monitor ends and doesn't try
 * again.
 */
#include "service/job/thumbnail_sweep_job/job/memory_monitor.h"

#include "lib/files/filesys/filesys.h"
#include "lib/json/json.h"
#include "lib/log/log.h"
#include "lib/text/text.h"

struct MemoryRecord {
  size_t configured_concurrency;
  reflect::Flattened<MemoryUsage> usage;
};

bool MemoryUsage::is_near_limit() const {
  // Near means at least 80 percent: with a limit of 1000 bytes, from 800. The min keeps the
  // multiplication by 4 from overflowing with a huge limit. Without a limit the result is false.
  return limit_bytes && current_bytes >= std::min(*limit_bytes, UINT64_MAX / 4) * 4 / 5;
}

// Returns nullopt if the file contains no number. Without a limit, memory.max contains the word "max".
static std::optional<uint64_t> read_number(const std::filesystem::path& file) {
  auto number = try_str_to_num(trim(filesys::file_read_bytes(file).value_or("")));
  return number ? std::optional(*number) : std::nullopt;
}

std::optional<MemoryUsage> read_memory_usage(const std::filesystem::path& control_group) {
  auto current = read_number(control_group / "memory.current");
  if (!current) return std::nullopt;
  // Only the current usage is required. The peak and the limit may be missing.
  return MemoryUsage{*current, read_number(control_group / "memory.peak"), read_number(control_group / "memory.max")};
}

void monitor_memory(size_t configured_concurrency, const StopFlag& stop_flag) {
  for (; !stop_flag.is_set(); stop_flag.pause(std::chrono::seconds(10))) {
    auto usage = read_memory_usage("/sys/fs/cgroup");
    if (!usage) {
      log_info("Thumbnail container memory measurements unavailable (requires readable cgroup v2 memory files)");
      return;
    }
    auto record = json::write(MemoryRecord{configured_concurrency, *usage});
    if (usage->is_near_limit()) log_warn("thumbnail_memory {}", record);
    else log_info("thumbnail_memory {}", record);
  }
}
