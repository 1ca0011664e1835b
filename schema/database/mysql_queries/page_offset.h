#pragma once
#include <cstdint>

namespace mysql_queries {

// Of numbered pages, for LIMIT and OFFSET. Beyond all rows when the numbers are that large.
inline uint64_t page_offset(uint64_t page_size, uint64_t page_index) {
  uint64_t offset;
  return __builtin_mul_overflow(page_size, page_index, &offset) ? UINT64_MAX : offset;
}

}  // namespace mysql_queries
