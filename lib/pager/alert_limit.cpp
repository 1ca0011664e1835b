/*
 * Decides whether an alert may be raised, by counting the kinds and places already recorded in the
 * current minute.
 */
#include "lib/pager/alert_limit.h"

bool AlertLimit::allows(std::string_view kind, std::string_view place, runtime::Clock::time_point now) {
  constexpr int most_places_of_a_kind = 20, most_kinds_at_a_place = 5;
  std::lock_guard lock(mutex_);
  if (now - minute_ >= std::chrono::minutes(1)) {
    minute_ = now;
    raised_.clear();
  }
  int places = 0, kinds = 0;
  for (const auto& [raised_kind, raised_place] : raised_) {
    places += raised_kind == kind;
    kinds += raised_place == place;
  }
  // The insertion comes last, so that a refused alert doesn't count towards the limits.
  return places < most_places_of_a_kind && kinds < most_kinds_at_a_place && raised_.emplace(kind, place).second;
}
