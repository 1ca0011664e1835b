#pragma once
#include <chrono>
#include <mutex>
#include <optional>
#include <string>

// The state of the current loop, or all zero if there is none.
struct EngineStatus {
  bool loop_playing = false;
  std::optional<std::string> loop_name;
  uint32_t voices_active = 0;  // all that were started, even if some have failed
  uint32_t current_stage = 0;
  uint64_t current_gap_millis = 0;
  uint64_t current_jitter_millis = 0;
  uint32_t loop_pool_size = 0;
  std::optional<uint64_t> loop_uptime_secs;
};

// Any thread may use this.
class InternalStatus {
 public:
  using Clock = std::chrono::steady_clock;

  void set(EngineStatus status, Clock::time_point loop_started = {}) {
    std::lock_guard lock(mutex_);
    status_ = std::move(status);
    loop_started_ = loop_started;
  }
  EngineStatus get() const {
    std::lock_guard lock(mutex_);
    auto status = status_;
    if (status.loop_playing) status.loop_uptime_secs = (Clock::now() - loop_started_) / std::chrono::seconds(1);
    return status;
  }

 private:
  mutable std::mutex mutex_;
  EngineStatus status_;
  Clock::time_point loop_started_;
};
