/*
 * Measures how long a key has been missing from its first and latest miss.
 */
#include "service/job/deprecated/speech_synth_job/caching/cache_miss_strategizer.h"

bool CacheMissStrategizer::cache_miss(const std::string& key, Clock::time_point now) {
  auto found = logs_.find(key);
  if (found == logs_.end() || now - found->second.last_miss_at > forget_duration_) {
    logs_[key] = {now, now};
    return false;
  }
  found->second.last_miss_at = now;
  if (now - found->second.first_miss_at <= max_cold_duration_) return false;
  // Starts over, so the next miss counts as a first one.
  logs_.erase(found);
  return true;
}
