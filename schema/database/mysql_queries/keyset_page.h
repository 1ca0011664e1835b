#pragma once
// Pages of a list that is ordered by row id. A page begins behind the row whose id is the cursor; with a reversed
// cursor it holds the rows before that row, the nearest first.
#include <cstdint>
#include <optional>
#include <string_view>

namespace mysql_queries {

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

}  // namespace mysql_queries
