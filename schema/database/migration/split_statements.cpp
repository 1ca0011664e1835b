#include "schema/database/migration/migrate.h"

// Returns the length of the comment or quoted text at the start of `sql`, or 0 if there is neither.
static size_t length_of_whole(std::string_view sql) {
  auto up_to = [&](std::string_view end, size_t from) {
    size_t found = sql.find(end, from);
    return found == sql.npos ? sql.size() : found + end.size();
  };
  if (sql.starts_with("--")) return up_to("\n", 0);
  if (sql.starts_with("/*")) return up_to("*/", 2);
  if (sql[0] != '\'' && sql[0] != '"' && sql[0] != '`') return 0;
  for (size_t i = 1; i < sql.size(); ++i) {
    if (sql[i] == '\\') ++i;
    else if (sql[i] == sql[0]) return i + 1;  // a doubled quote counts as two texts, which does no harm
  }
  return sql.size();
}

std::vector<std::string_view> split_statements(std::string_view sql) {
  std::vector<std::string_view> statements;
  size_t start = sql.npos;
  for (size_t i = 0; i < sql.size();) {
    size_t whole = length_of_whole(sql.substr(i));
    bool is_comment = whole && (sql[i] == '-' || sql[i] == '/');
    if (sql[i] == ';' && start != sql.npos) {
      statements.push_back(sql.substr(start, i - start));
      start = sql.npos;
    } else if (start == sql.npos && !is_comment && !std::isspace(static_cast<unsigned char>(sql[i]))) {
      start = i;
    }
    i += std::max<size_t>(whole, 1);
  }
  if (start != sql.npos) statements.push_back(sql.substr(start));
  return statements;
}
