#pragma once
// Lists that go from the newest row to older ones: a page holds the rows whose id is below the cursor.
#include <cstdint>
#include <optional>
#include <vector>

namespace mysql_queries {

// Without a cursor every row qualifies.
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

}  // namespace mysql_queries
