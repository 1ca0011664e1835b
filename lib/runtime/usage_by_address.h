#pragma once
// Counts what is held for each address while its requests are under way. Where all share a limited amount, each may
// have a quarter of what is still free at most, so that the next one always finds some. Work without an address is our
// own, and holds nothing.
#include <map>
#include <mutex>

#include "lib/runtime/runtime.h"

namespace runtime {

class UsageByAddress {
 public:
  explicit UsageByAddress(uint64_t for_all = UINT64_MAX) : for_all_(for_all) {}

  // An amount that counts until this ends, on whatever thread that is, for whoever has asked for the work under way.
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
    bool set(uint64_t amount);  // false: its address would have too much, so this stays as it was
    uint64_t address_total() const;

   private:
    UsageByAddress* usage_;
    std::string address_;
    uint64_t amount_ = 0;
  };

 private:
  const uint64_t for_all_;
  std::mutex mutex_;
  uint64_t sum_ = 0;
  std::map<std::string, uint64_t> amounts_;  // of those who hold something
};

}  // namespace runtime
