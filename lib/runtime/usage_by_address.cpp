/*
 * Admits or refuses a new amount under one lock, so that the sums per address and overall always
 * match the entries.
 */
#include "lib/runtime/usage_by_address.h"

namespace runtime {

bool UsageByAddress::Entry::set(uint64_t amount) {
  if (address_.empty()) return true;
  std::lock_guard lock(usage_->mutex_);
  auto all = usage_->amounts_.try_emplace(address_).first;
  uint64_t address_total = all->second - amount_ + amount, sum = usage_->sum_ - amount_ + amount;
  // With a limit of 100 and nothing in use, 20 fits (80 + 20), but 21 doesn't (84 + 21). Using
  // less is always allowed.
  bool fits = amount <= amount_ || 4 * address_total + sum <= usage_->total_limit_;
  if (fits) {
    all->second = address_total;
    usage_->sum_ = sum;
    amount_ = amount;
  }
  // Also removes the empty element that a refused first amount has just created.
  if (all->second == 0) usage_->amounts_.erase(all);
  return fits;
}

uint64_t UsageByAddress::Entry::address_total() const {
  std::lock_guard lock(usage_->mutex_);
  auto all = usage_->amounts_.find(address_);
  return all == usage_->amounts_.end() ? 0 : all->second;
}

}  // namespace runtime
