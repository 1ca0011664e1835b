#pragma once
#include <mutex>
#include <set>
#include <string>

#include "lib/runtime/runtime.h"

// Limits alerts that anyone can cause with requests that fail, so that these never push other alerts out of the pager's
// queue. Allows one alert per minute for each kind at each place. It also limits at how many places one kind is
// reported, and how many kinds are reported at one place.
class AlertLimit {
 public:
  bool allows(std::string_view kind, std::string_view place, runtime::Clock::time_point now = runtime::Clock::now());

 private:
  std::mutex mutex_;
  runtime::Clock::time_point minute_ = {};                // when it began
  std::set<std::pair<std::string, std::string>> raised_;  // in this minute, by kind and place
};
