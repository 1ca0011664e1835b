#include "schema/database/elasticsearch_schema/title_clauses.h"

#include <boost/json.hpp>

namespace elasticsearch_schema {

using boost::json::object;

boost::json::array title_clauses(std::string_view field, std::string_view search_term) {
  auto part = [&](std::string_view name) { return fmt::format("{}.{}", field, name); };
  return {
      object{{"fuzzy", object{{field, object{{"value", search_term}, {"fuzziness", 2}}}}}},
      object{{"match", object{{field, object{{"query", search_term}, {"boost", 1}}}}}},
      object{{"multi_match", object{{"query", search_term},
                                    {"type", "bool_prefix"},
                                    {"fields", boost::json::array{field, part("_2gram"), part("_3gram")}},
                                    {"boost", 50}}}},
  };
}

}  // namespace elasticsearch_schema
