/*
 * Hands out places and, when one comes back, chooses which waiter gets it. Both sides ask
 * may_have_one(), which counts holders_ anew through held_by(), so mutex_ must be locked around
 * them. Whoever take() refuses waits in queue_ until give_back() has entered him in holders_.
 */
#include "lib/runtime/places.h"

#include <algorithm>

namespace runtime {

Places::Held Places::held_by(const Caller& caller) const {
  Held held;
  for (const auto& holder : holders_) {
    if (holder.address != caller.address) continue;
    ++held.by_address;
    held.by_user += holder.user == caller.user;
  }
  return held;
}

// Of 3 places, a user with an address gets at most 2. An address that holds none may still come
// when 3 are taken, which makes 4.
bool Places::may_have_one(const Caller& caller) const {
  auto held = held_by(caller);
  bool may_have_the_one_beside = held.by_address == 0 && number_ > 1;
  size_t most_of_user = caller.address.empty() ? number_ : std::max<size_t>(number_ - 1, 1);
  return holders_.size() < number_ + may_have_the_one_beside && held.by_user < most_of_user;
}

std::optional<Places::Place> Places::take_if_free() {
  const Caller& caller = task_values().caller;
  std::lock_guard lock(mutex_);
  if (!may_have_one(caller)) return std::nullopt;
  holders_.push_back(caller);
  return Place(this, caller);
}

Places::Place Places::take() {
  // Lives on the stack of the waiter while queue_ points to it, so it must be out of the queue
  // before take() returns.
  Waiting waiting{task_values().caller};
  {
    std::lock_guard lock(mutex_);
    waiting.has_come = may_have_one(waiting.caller);
    if (waiting.has_come) holders_.push_back(waiting.caller);
    else queue_.push_back(&waiting);
  }
  if (!waiting.has_come) waiting.parker.park();
  return {this, std::move(waiting.caller)};
}

void Places::give_back(const Caller& caller) {
  std::lock_guard lock(mutex_);
  holders_.erase(std::ranges::find(holders_, caller));
  // Whoever has just had a place goes behind his colleagues, and they all behind the other addresses.
  std::ranges::stable_partition(queue_, [&](const Waiting* waiting) { return waiting->caller != caller; });
  std::ranges::stable_partition(queue_,
                                [&](const Waiting* waiting) { return waiting->caller.address != caller.address; });
  // False sorts before true, so those who may have a place come first, then those whose address
  // and user hold the fewest. The earliest in the queue wins a tie.
  auto next = std::ranges::min_element(queue_, {}, [&](const Waiting* waiting) {
    return std::pair(!may_have_one(waiting->caller), held_by(waiting->caller));
  });
  if (next == queue_.end() || !may_have_one((*next)->caller)) return;
  Waiting* waiting = *next;
  queue_.erase(next);
  // Entered before the wake-up, so that nobody else can take the place in between.
  holders_.push_back(waiting->caller);
  waiting->parker.unpark();
}

}  // namespace runtime
