#pragma once
#include <algorithm>
#include <cstdint>
#include <optional>

// Which part of a list a query asks for.
struct LimitAndOffset {
  std::optional<uint32_t> limit, offset;

  uint32_t page_size() const { return std::min<uint32_t>(limit.value_or(100), 1000); }
};
