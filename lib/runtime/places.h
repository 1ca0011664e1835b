#pragma once
// Lets only so many tasks or threads do a costly thing at once, in fair shares. Of those who wait, the address that
// holds the fewest places comes next, and there the user who holds the fewest. Where there are several, no user of an
// address holds all of them, and beside them is one more for addresses that hold none: so a single user never keeps his
// colleagues waiting, nor a single address the others. Work without an address is our own, and may hold all.
#include <mutex>
#include <vector>

#include "lib/runtime/runtime.h"

namespace runtime {

class Places {
 public:
  explicit Places(size_t number) : number_(number) {}

  // Given back at its end, on whatever thread that is.
  class Place {
   public:
    Place(Places* places, Caller caller) : places_(places), caller_(std::move(caller)) {}
    Place(Place&& other) noexcept : places_(std::exchange(other.places_, nullptr)), caller_(std::move(other.caller_)) {}
    Place& operator=(Place&& other) noexcept {
      std::swap(places_, other.places_);
      std::swap(caller_, other.caller_);
      return *this;
    }
    ~Place() {
      if (places_) places_->give_back(caller_);
    }

   private:
    Places* places_;
    Caller caller_;
  };

  [[nodiscard]] Place take();
  [[nodiscard]] std::optional<Place> take_if_free();

 private:
  struct Waiting {
    Caller caller;
    Parker parker;
    bool has_come = false;
  };

  struct Held {
    size_t by_address = 0, by_user = 0;
    auto operator<=>(const Held&) const = default;
  };
  Held held_by(const Caller& caller) const;
  bool may_have_one(const Caller& caller) const;
  void give_back(const Caller& caller);

  const size_t number_;
  std::mutex mutex_;
  std::vector<Caller> holders_;  // one for each place taken
  std::vector<Waiting*> queue_;  // in the order in which they came; none of them may have a place now
};

}  // namespace runtime
