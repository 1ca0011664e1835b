#pragma once
#include <cstdint>

// The memory that decoding may take. Images that come together share one, which bounds their time and number as well:
// 16 ordinary ones fit.
struct DecodingBudget {
  uint64_t bytes_left = 512 << 20;
};
