#pragma once
// For work that takes some microseconds for each of its items, such as the rows of a result, and for each kilobyte:
// little is done at once, while much would keep the other tasks of the event loop waiting.
#include "lib/runtime/client.h"

namespace runtime {

// Work is measured in steps of a few microseconds. One step is one item or one kilobyte.
inline constexpr size_t most_steps_on_event_loop = 1'000;
inline constexpr size_t most_steps_of_short_work = 10'000;  // some milliseconds, see Effort::Short

// The bytes are asked for only where the items are few. The work gives a Result: see offload_unless_disconnected().
template <class CountBytes, class Work>
auto offload_if_many(size_t items, const CountBytes& count_bytes, Work&& work) {
  size_t steps = items > most_steps_on_event_loop ? items : items + count_bytes() / 1024;
  if (steps <= most_steps_on_event_loop) return work();
  return offload_unless_disconnected(steps <= most_steps_of_short_work ? Effort::Short : Effort::Long, work);
}

}  // namespace runtime
