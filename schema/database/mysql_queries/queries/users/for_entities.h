/*
 * Builds and runs a query for one user's rows that match a set of entity tokens, and logs a
 * failure with the place of the caller.
 */
#pragma once
#include <set>

#include "schema/database/mysql_queries/log_failure.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// Rows of one user for any of the entities. Without entities nothing is asked.
template <class Row>
Result<std::vector<Row>, DatabaseError> fetch_for_entities(
    Transactor db, std::string_view select, const UserToken& user, const std::set<std::string>& entity_tokens,
    std::source_location where = std::source_location::current()) {
  // IN () with an empty list isn't valid SQL.
  if (entity_tokens.empty()) return {};
  // The user comes first because its placeholder precedes the IN list.
  mysql::Parameters parameters{user};
  parameters.insert(parameters.end(), entity_tokens.begin(), entity_tokens.end());
  auto statement = fmt::format("{} WHERE user_token = ? AND entity_token IN ({})", select,
                               mysql::placeholders(entity_tokens.size()));
  return log_failure(LogLevel::Error, "error querying", db.fetch_all<Row>(statement, std::move(parameters)), where);
}

}  // namespace mysql_queries
