/*
 * Keeps a sum per address, changed by the difference whenever an entry is set.
 */
#include "lib/runtime/tally.h"

namespace runtime {

uint64_t Tally::Entry::set(uint64_t amount) {
  if (address_.empty()) return 0;
  std::lock_guard lock(tally_->mutex_);
  auto all = tally_->amounts_.try_emplace(address_).first;
  // The difference may wrap around, but the sum comes out right: 8 + (2 - 3) = 7.
  uint64_t now = all->second += amount - std::exchange(amount_, amount);
  if (now == 0) tally_->amounts_.erase(all);
  return now;
}

uint64_t Tally::held_by(const std::string& address) const {
  std::lock_guard lock(mutex_);
  auto all = amounts_.find(address);
  return all == amounts_.end() ? 0 : all->second;
}

}  // namespace runtime
