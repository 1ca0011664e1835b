#pragma once
// Pages of lists. Lists that are sorted by id continue from a cursor, which is the id of a row that the client has
// seen. Other lists have numbered pages.
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace mysql_queries {

// The page after the cursor. If the cursor is reversed, it is the page before the cursor, and the query returns the row
// nearest to the cursor first.
struct KeysetPage {
  uint64_t limit;
  std::optional<uint64_t> maybe_cursor_id;
  bool cursor_is_reversed = false;
  bool sort_ascending = false;

  // Returns true if the query returns the rows in ascending order.
  bool is_ascending() const { return sort_ascending != cursor_is_reversed; }
  uint64_t cursor_id() const { return maybe_cursor_id.value_or(is_ascending() ? 0 : UINT64_MAX); }
  // The values to bind are cursor_id() and the limit.
  std::string_view condition() const {
    return is_ascending() ? "m.id > ? ORDER BY m.id ASC LIMIT ?" : "m.id < ? ORDER BY m.id DESC LIMIT ?";
  }
};

// Returns the value for "id < ?" in lists that only go from the newest row to older ones. Without a cursor, every row
// qualifies.
inline uint64_t cursor_or_newest(std::optional<uint64_t> maybe_cursor) { return maybe_cursor.value_or(UINT64_MAX); }

template <class Row>
struct NewestFirstPage {
  std::vector<Row> rows;
  std::optional<uint64_t> maybe_next_cursor;  // nullopt if there are no older rows
};

// Makes a page from the rows of a query whose limit was one more than the page size. The extra row only shows that
// there is another page.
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

// Returns the offset of a numbered page. If the offset would overflow, returns one beyond all rows.
inline uint64_t page_offset(uint64_t page_size, uint64_t page_index) {
  uint64_t offset;
  return __builtin_mul_overflow(page_size, page_index, &offset) ? UINT64_MAX : offset;
}

}  // namespace mysql_queries
