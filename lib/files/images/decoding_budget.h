#pragma once
#include <cstdint>

// The memory that decoding may take. Images that come together share one, which bounds their time as well.
struct DecodingBudget {
  uint64_t bytes_left = 512 << 20;
};
