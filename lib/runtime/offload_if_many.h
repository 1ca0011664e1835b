#pragma once
// For work that takes some microseconds for each of its items, such as the rows of a result, and for each kilobyte:
// little is done at once, while much would keep the other tasks of the event loop waiting.
#include "lib/runtime/client.h"

namespace runtime {

// The bytes are asked for only where the items are few. The work gives a Result: see offload_for_client().
template <class CountBytes, class Work>
auto offload_if_many(size_t items, const CountBytes& count_bytes, Work&& work) {
  constexpr size_t few = 1'000, some_milliseconds = 10'000;
  size_t steps = items > few ? items : items + count_bytes() / 1024;
  if (steps <= few) return work();
  return offload_for_client(steps <= some_milliseconds ? Effort::Short : Effort::Long, work);
}

}  // namespace runtime
