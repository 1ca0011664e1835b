#pragma once
// For work that takes some microseconds for each of its items, such as the rows of a result: few are done at once,
// while many would keep the other tasks of the event loop waiting.
#include "lib/runtime/runtime.h"

namespace runtime {

template <class Work>
auto offload_if_many(size_t items, Work&& work) {
  constexpr size_t few = 1'000, some_milliseconds = 10'000;
  if (items <= few) return work();
  return offload(items <= some_milliseconds ? Effort::Short : Effort::Long, work);
}

}  // namespace runtime
