#pragma once
// Counts how much of something, such as memory, each client address uses while its requests are in progress. If there
// is a limit for all addresses together, one address can use at most a quarter of what remains free, so that there is
// always some for the next one. Work without an address is our own and is not counted.
#include <map>
#include <mutex>

#include "lib/runtime/runtime.h"

namespace runtime {

class UsageByAddress {
 public:
  explicit UsageByAddress(uint64_t total_limit = UINT64_MAX) : total_limit_(total_limit) {}

  // An amount that counts towards the address of the current task's caller until the entry is destroyed, on any thread.
  class Entry {
   public:
    explicit Entry(UsageByAddress& usage) : usage_(&usage), address_(task_values().caller.address) {}
    Entry(Entry&& other) noexcept
        : usage_(other.usage_), address_(std::move(other.address_)), amount_(std::exchange(other.amount_, 0)) {}
    Entry& operator=(Entry&& other) noexcept {
      std::swap(usage_, other.usage_);
      std::swap(address_, other.address_);
      std::swap(amount_, other.amount_);
      return *this;
    }
    ~Entry() {
      if (amount_ > 0) set(0);
    }

    uint64_t amount() const { return amount_; }
    // Returns false and keeps the old amount if the address would use too much.
    bool set(uint64_t amount);
    uint64_t address_total() const;

   private:
    UsageByAddress* usage_;
    std::string address_;
    uint64_t amount_ = 0;
  };

 private:
  const uint64_t total_limit_;
  std::mutex mutex_;
  uint64_t sum_ = 0;
  std::map<std::string, uint64_t> amounts_;  // contains only addresses that use something
};

}  // namespace runtime
