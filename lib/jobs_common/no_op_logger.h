#pragma once
#include <chrono>
#include <string_view>

// Logs that an idle loop is still running, but not in each of its passes. The first call always logs.
class NoOpLogger {
 public:
  explicit NoOpLogger(std::chrono::milliseconds log_interval) : log_interval_(log_interval) {}

  // Returns the number of calls since the last log line, including the one that wrote it.
  size_t log_message_after_awhile(std::string_view message);

 private:
  std::chrono::duration<double> log_interval_;
  std::chrono::system_clock::time_point last_logged_at_;
  size_t operation_count_ = 0;
};
