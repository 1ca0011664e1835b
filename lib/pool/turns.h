#pragma once
#include "lib/pool/lender.h"

// Lets only so many tasks or threads do a costly thing at once. The others wait, in the order in which they came.
class Turns {
 public:
  explicit Turns(size_t most) : lender_(most, 0) {}

  // It ends with the returned object.
  [[nodiscard]] auto wait_for_turn() {
    std::unique_ptr<Nothing> nothing;
    lender_.take(nothing, runtime::never);
    auto end = [](Lender<Nothing>* lender) { lender->give_back(nullptr); };
    return std::unique_ptr<Lender<Nothing>, decltype(end)>(&lender_, end);
  }

 private:
  struct Nothing {
    bool is_reusable() const { return false; }
    bool answers(runtime::Clock::duration) const { return false; }
  };
  Lender<Nothing> lender_;
};
