#pragma once
#include <set>

#include "lib/mysql/mysql.h"

namespace mysql_queries {

// The end of a WHERE clause: conditions that each begin with "AND", and the values to bind, in the same order.
struct Conditions {
  std::string sql;
  mysql::Parameters values;

  void add(std::string_view condition) { sql += fmt::format(" AND {}", condition); }
  void add(std::string_view condition, mysql::Parameter value) {
    add(condition);
    values.push_back(std::move(value));
  }
  template <class T>
  void add_equal(std::string_view column, const std::optional<T>& wanted) {
    if (wanted) add(fmt::format("{} = ?", column), *wanted);
  }
  template <class T>
  void add_any_of(std::string_view column, const std::set<T>& accepted) {
    if (accepted.empty()) return;
    add(fmt::format("{} IN ({})", column, mysql::placeholders(accepted.size())));
    values.insert(values.end(), accepted.begin(), accepted.end());
  }
};

}  // namespace mysql_queries
