#include "lib/runtime/usage_by_address.h"

namespace runtime {

bool Tally::Entry::set(uint64_t amount) {
  if (address_.empty()) return true;
  std::lock_guard lock(tally_->mutex_);
  auto all = tally_->amounts_.try_emplace(address_).first;
  uint64_t of_address = all->second - amount_ + amount, sum = tally_->sum_ - amount_ + amount;
  bool fits = amount <= amount_ || 4 * of_address + sum <= tally_->for_all_;
  if (fits) {
    all->second = of_address;
    tally_->sum_ = sum;
    amount_ = amount;
  }
  if (all->second == 0) tally_->amounts_.erase(all);
  return fits;
}

uint64_t Tally::Entry::of_address() const {
  std::lock_guard lock(tally_->mutex_);
  auto all = tally_->amounts_.find(address_);
  return all == tally_->amounts_.end() ? 0 : all->second;
}

}  // namespace runtime
