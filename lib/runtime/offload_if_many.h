#pragma once
// Runs work that takes a few microseconds per item (such as a row of a result) and per kilobyte. Small amounts are
// processed directly. Large ones are offloaded, because they would block the other tasks of the event loop.
#include "lib/runtime/client.h"

namespace runtime {

// Work is measured in steps of a few microseconds. One step is one item or one kilobyte.
inline constexpr size_t most_steps_on_event_loop = 1'000;
inline constexpr size_t most_steps_of_short_work = 10'000;  // a few milliseconds, see Effort::Short

// Runs `work`, which must return a Result: see offload_unless_disconnected(). `count_bytes` is called only if there are
// few items.
template <class CountBytes, class Work>
auto offload_if_many(size_t items, const CountBytes& count_bytes, Work&& work) {
  size_t steps = items > most_steps_on_event_loop ? items : items + count_bytes() / 1024;
  if (steps <= most_steps_on_event_loop) return work();
  return offload_unless_disconnected(steps <= most_steps_of_short_work ? Effort::Short : Effort::Long, work);
}

}  // namespace runtime
