#pragma once
#include <chrono>
#include <string_view>

// Shows that an idle loop is alive, without a line for each of its passes. The first call always logs.
class NoOpLogger {
 public:
  explicit NoOpLogger(std::chrono::milliseconds log_interval) : log_interval_(log_interval) {}

  // Gives the calls since the last line, the one that wrote it included.
  size_t log_message_after_awhile(std::string_view message);

 private:
  std::chrono::duration<double> log_interval_;
  std::chrono::system_clock::time_point last_logged_at_;
  size_t operation_count_ = 0;
};
