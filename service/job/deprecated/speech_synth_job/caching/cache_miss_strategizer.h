#pragma once
#include <chrono>
#include <map>
#include <string>

// Decides whether a worker loads a model that it doesn't have. It doesn't load the model for the first job that needs
// it, because another worker may have the model ready and take the job. Loading is only worthwhile after the model has
// been missing for long enough.
class CacheMissStrategizer {
 public:
  using Clock = std::chrono::steady_clock;

  CacheMissStrategizer() = default;
  // If more than `forget_duration` passes between two misses, the earlier ones are forgotten.
  CacheMissStrategizer(std::chrono::milliseconds max_cold_duration, std::chrono::milliseconds forget_duration)
      : max_cold_duration_(max_cold_duration), forget_duration_(forget_duration) {}

  // Records a miss. Returns true if the model should be loaded now, which is never the case at the first miss.
  bool cache_miss(const std::string& key, Clock::time_point now = Clock::now());

 private:
  struct CacheMissLog {
    Clock::time_point first_miss_at, last_miss_at;
  };
  std::chrono::duration<double> max_cold_duration_{}, forget_duration_{};
  std::map<std::string, CacheMissLog> logs_;
};
