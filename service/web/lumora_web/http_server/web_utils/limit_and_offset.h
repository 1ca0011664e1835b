#pragma once
#include <algorithm>
#include <cstdint>
#include <optional>

// The part of a list that a query requests.
struct LimitAndOffset {
  std::optional<uint32_t> limit, offset;

  uint32_t page_size() const { return std::min<uint32_t>(limit.value_or(100), 1000); }
};
