#pragma once
#include <chrono>
#include <map>
#include <string>

// A worker doesn't load a model for the first job that needs it: another worker may have it ready and take the job.
// Only when the model has been missed for long enough is it worth loading.
class CacheMissStrategizer {
 public:
  using Clock = std::chrono::steady_clock;

  CacheMissStrategizer() = default;
  // A gap of more than forget_duration between two misses makes the earlier ones void.
  CacheMissStrategizer(std::chrono::milliseconds max_cold_duration, std::chrono::milliseconds forget_duration)
      : max_cold_duration_(max_cold_duration), forget_duration_(forget_duration) {}

  // True: load it now. Never at a first miss.
  bool cache_miss(const std::string& key, Clock::time_point now = Clock::now());

 private:
  struct CacheMissLog {
    Clock::time_point first_miss_at, last_miss_at;
  };
  std::chrono::duration<double> max_cold_duration_{}, forget_duration_{};
  std::map<std::string, CacheMissLog> logs_;
};
