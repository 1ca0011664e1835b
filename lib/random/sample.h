#pragma once
#include <algorithm>
#include <vector>

#include "lib/random/random.h"

// Returns `count` of the items, or all if there are fewer, in random order.
template <class T>
std::vector<T> multiple_random_from_vec(std::vector<T> items, size_t count) {
  count = std::min(count, items.size());
  for (size_t i = 0; i < count; ++i) std::swap(items[i], items[i + random_below(items.size() - i)]);
  items.resize(count);
  return items;
}
