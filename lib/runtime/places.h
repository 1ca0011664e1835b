#pragma once
// Lets only so many tasks or threads do a costly thing at once. Of those who wait, the caller who holds the fewest
// places comes next, and no caller ever holds all of several. Work without a caller is our own, and may.
#include <map>
#include <mutex>
#include <vector>

#include "lib/runtime/runtime.h"

namespace runtime {

class Places {
 public:
  explicit Places(size_t number) : number_(number), free_(number) {}

  // Given back at its end, on whatever thread that is.
  class Place {
   public:
    Place(Places* places, std::string caller) : places_(places), caller_(std::move(caller)) {}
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
    std::string caller_;
  };

  [[nodiscard]] Place take();
  [[nodiscard]] std::optional<Place> take_if_free();

 private:
  struct Waiting {
    std::string caller;
    Parker parker;
    bool has_come = false;
  };

  size_t held_by(const std::string& caller) const;
  bool may_have_one(const std::string& caller) const;
  void give(const std::string& caller);
  void give_back(const std::string& caller);

  const size_t number_;
  std::mutex mutex_;
  size_t free_;
  std::map<std::string, size_t> held_;
  std::vector<Waiting*> queue_;  // in the order in which they came; none of them may have a place now
};

}  // namespace runtime
