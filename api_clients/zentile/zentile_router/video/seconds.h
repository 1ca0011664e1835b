#pragma once
#include "api_clients/zentile/zentile_router/refusals.h"

namespace zentile_router {

// The video lengths that a model offers, in seconds. Any other length is replaced by the next longer one, or by the
// next shorter one if the strategy is PayLessDowngrade. Lengths out of range are replaced by the nearest one.
struct Seconds {
  static constexpr Seconds one_of(std::initializer_list<uint16_t> lengths) {
    Seconds seconds;
    for (uint16_t length : lengths) seconds.offered |= 1ull << length;
    return seconds;
  }
  static constexpr Seconds between(uint16_t least, uint16_t most) { return {(2ull << most) - (1ull << least)}; }
  // Replaces any other length with the longest one, or with the shortest one if the strategy is PayLessDowngrade.
  constexpr Seconds else_extreme() const { return {offered, true, usual}; }
  constexpr Seconds if_absent(uint16_t seconds) const { return {offered, goes_to_extremes, seconds}; }

  std::optional<uint16_t> made_for(std::optional<uint16_t> asked, Strategy strategy) const;

  uint64_t offered = 0;  // one bit per length
  bool goes_to_extremes = false;
  std::optional<uint16_t> usual = {};
};

}  // namespace zentile_router
