/*
 * Logs once the interval has passed since the last line, and otherwise only counts.
 */
#include "lib/jobs_common/no_op_logger.h"

#include "lib/log/log.h"

size_t NoOpLogger::log_message_after_awhile(std::string_view message) {
  auto now = std::chrono::system_clock::now();
  std::chrono::duration<double> elapsed = now - last_logged_at_;
  if (elapsed <= log_interval_) return ++operation_count_;
  // The count leaves out the present call, so the first line says 0.
  log_info("No operations for {:.3f}s. {} operations: {}", elapsed.count(), operation_count_, message);
  last_logged_at_ = now;
  return operation_count_ = 1;
}
