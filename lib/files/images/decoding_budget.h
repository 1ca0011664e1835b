#pragma once
#include <cstdint>

// The memory that decoding may take. Images that arrive together share one budget, which also limits their number and
// the time that they take. 16 ordinary images fit.
struct DecodingBudget {
  uint64_t bytes_left = 512 << 20;
};
