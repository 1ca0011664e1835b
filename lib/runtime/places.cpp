#include "lib/runtime/places.h"

#include <algorithm>

namespace runtime {

size_t Places::held_by(const std::string& caller) const {
  auto found = held_.find(caller);
  return found == held_.end() ? 0 : found->second;
}

bool Places::may_have_one(const std::string& caller) const {
  size_t most = caller.empty() ? number_ : std::max<size_t>(number_ - 1, 1);
  return free_ > 0 && held_by(caller) < most;
}

void Places::give(const std::string& caller) {
  --free_;
  ++held_[caller];
}

std::optional<Places::Place> Places::take_if_free() {
  const std::string& caller = task_values().caller;
  std::lock_guard lock(mutex_);
  if (!may_have_one(caller)) return std::nullopt;
  give(caller);
  return Place(this, caller);
}

Places::Place Places::take() {
  Waiting waiting{task_values().caller};
  {
    std::lock_guard lock(mutex_);
    waiting.has_come = may_have_one(waiting.caller);
    if (waiting.has_come) give(waiting.caller);
    else queue_.push_back(&waiting);
  }
  if (!waiting.has_come) waiting.parker.park();
  return {this, std::move(waiting.caller)};
}

void Places::give_back(const std::string& caller) {
  std::lock_guard lock(mutex_);
  ++free_;
  if (auto held = held_.find(caller); --held->second == 0) held_.erase(held);
  // Where there is only one place, nobody else holds any.
  std::ranges::stable_partition(queue_, [&](const Waiting* waiting) { return waiting->caller != caller; });
  auto allowed = [&](const Waiting* waiting) { return may_have_one(waiting->caller) ? 0 : 1; };
  auto next = std::ranges::min_element(
      queue_, {}, [&](const Waiting* waiting) { return std::pair(allowed(waiting), held_by(waiting->caller)); });
  if (next == queue_.end() || !may_have_one((*next)->caller)) return;
  Waiting* waiting = *next;
  queue_.erase(next);
  give(waiting->caller);
  waiting->parker.unpark();
}

}  // namespace runtime
