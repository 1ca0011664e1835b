#pragma once
#include <cstdint>
#include <optional>
#include <string>

// The pagination fields of responses, for lists with cursors and for lists with numbered pages.
struct PaginationCursors {
  std::optional<std::string> maybe_next, maybe_previous;
  bool cursor_is_reversed = false;
};

struct PaginationPage {
  uint64_t current = 0, total_page_count = 0;
};
