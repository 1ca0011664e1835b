#pragma once
#include <mutex>
#include <set>
#include <string>

#include "lib/runtime/runtime.h"

// For alerts that strangers can cause, with requests made to fail: one a minute for each kind at each place, so that
// these never drive the others out of the pager's queue. Neither a kind seen everywhere nor a place that fails in
// always other ways goes on for ever.
class AlertLimit {
 public:
  bool allows(std::string_view kind, std::string_view place, runtime::Clock::time_point now = runtime::Clock::now());

 private:
  std::mutex mutex_;
  runtime::Clock::time_point minute_ = {};                // its beginning
  std::set<std::pair<std::string, std::string>> raised_;  // in this minute, by kind and place
};
