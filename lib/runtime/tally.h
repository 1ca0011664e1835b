#pragma once
// Counts what is held for each address while its requests are under way, so that whoever is to give it more can see
// when it has too much. Work without an address is our own, and holds nothing.
#include <map>
#include <mutex>

#include "lib/runtime/runtime.h"

namespace runtime {

class Tally {
 public:
  // An amount that counts until this ends, on whatever thread that is, for whoever has asked for the work under way.
  class Entry {
   public:
    explicit Entry(Tally& tally) : tally_(&tally), address_(task_values().caller.address) {}
    Entry(Entry&& other) noexcept
        : tally_(other.tally_), address_(std::move(other.address_)), amount_(std::exchange(other.amount_, 0)) {}
    Entry& operator=(Entry&& other) noexcept {
      std::swap(tally_, other.tally_);
      std::swap(address_, other.address_);
      std::swap(amount_, other.amount_);
      return *this;
    }
    ~Entry() {
      if (amount_ > 0) set(0);
    }

    uint64_t amount() const { return amount_; }
    uint64_t set(uint64_t amount);  // gives all that the address now has
    uint64_t of_address() const { return tally_->held_by(address_); }

   private:
    Tally* tally_;
    std::string address_;
    uint64_t amount_ = 0;
  };

  uint64_t held_by(const std::string& address) const;

 private:
  mutable std::mutex mutex_;
  std::map<std::string, uint64_t> amounts_;  // of those who hold something
};

}  // namespace runtime
