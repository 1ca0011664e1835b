#pragma once
#include <boost/json/array.hpp>
#include <string_view>

namespace elasticsearch_schema {

// Returns clauses that find a title despite small typos, by its words, or by a prefix that the user is still typing. A
// prefix counts most.
boost::json::array title_clauses(std::string_view field, std::string_view search_term);

}  // namespace elasticsearch_schema
