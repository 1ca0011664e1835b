#pragma once
// Pages of lists. Lists in the order of the row ids go on from a cursor, the id of a row that was seen; others have
// numbered pages.
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace mysql_queries {

// The page behind the cursor or, with a reversed one, the rows before it, the nearest first.
struct KeysetPage {
  uint64_t limit;
  std::optional<uint64_t> maybe_cursor_id;
  bool cursor_is_reversed = false;
  bool sort_ascending = false;

  // How the rows come.
  bool is_ascending() const { return sort_ascending != cursor_is_reversed; }
  uint64_t cursor_id() const { return maybe_cursor_id.value_or(is_ascending() ? 0 : UINT64_MAX); }
  // Takes the cursor and the limit as its values.
  std::string_view condition() const {
    return is_ascending() ? "m.id > ? ORDER BY m.id ASC LIMIT ?" : "m.id < ? ORDER BY m.id DESC LIMIT ?";
  }
};

// For lists that only go from the newest row to older ones ("id < ?"): without a cursor every row qualifies.
inline uint64_t cursor_or_newest(std::optional<uint64_t> maybe_cursor) { return maybe_cursor.value_or(UINT64_MAX); }

template <class Row>
struct NewestFirstPage {
  std::vector<Row> rows;
  std::optional<uint64_t> maybe_next_cursor;  // none when no older row is left
};

// From a query that asked for one row more than the page holds.
template <class Row>
NewestFirstPage<Row> cut_page(std::vector<Row> rows, size_t page_size) {
  if (rows.size() <= page_size) return {std::move(rows), std::nullopt};
  rows.erase(rows.begin() + page_size, rows.end());
  if (rows.empty()) return {};
  uint64_t next = rows.back().id;
  return {std::move(rows), next};
}

struct OffsetPage {
  uint64_t limit;
  uint64_t offset = 0;
  bool sort_ascending = false;
};

// Where a numbered page begins. Beyond all rows when the numbers are that large.
inline uint64_t page_offset(uint64_t page_size, uint64_t page_index) {
  uint64_t offset;
  return __builtin_mul_overflow(page_size, page_index, &offset) ? UINT64_MAX : offset;
}

}  // namespace mysql_queries
