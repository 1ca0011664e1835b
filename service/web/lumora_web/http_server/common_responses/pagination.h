#pragma once
#include <cstdint>
#include <optional>
#include <string>

// How a list goes on: the paging block of replies whose pages follow a cursor, and of those that are numbered.
struct PaginationCursors {
  std::optional<std::string> maybe_next, maybe_previous;
  bool cursor_is_reversed = false;
};

struct PaginationPage {
  uint64_t current = 0, total_page_count = 0;
};
