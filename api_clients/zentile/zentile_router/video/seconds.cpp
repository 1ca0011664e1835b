/*
 * Turns a requested video length into one that a model offers: clamps it to the offered range,
 * then moves through the bits of offered, down for PayLessDowngrade and up otherwise.
 */
#include "api_clients/zentile/zentile_router/video/seconds.h"

#include <bit>

namespace zentile_router {

std::optional<uint16_t> Seconds::made_for(std::optional<uint16_t> asked, Strategy strategy) const {
  if (!asked) return usual;
  auto is_offered = [&](uint16_t length) { return offered >> length & 1; };
  bool is_downgrade = strategy == Strategy::PayLessDowngrade;
  // Both limits are offered lengths, so after the clamp the loop below always ends at one. Needs
  // at least one bit in offered.
  uint16_t least = std::countr_zero(offered), most = std::bit_width(offered) - 1;
  uint16_t made = std::clamp(*asked, least, most);
  while (!is_offered(made)) made += is_downgrade ? -1 : 1;
  if (made != asked && goes_to_extremes) return is_downgrade ? least : most;
  return made;
}

}  // namespace zentile_router
