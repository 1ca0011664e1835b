#pragma once
#include <boost/json/array.hpp>
#include <string_view>

namespace elasticsearch_schema {

// A title matches with small slips, by its words or, which counts most, by the beginning of what is being typed.
boost::json::array title_clauses(std::string_view field, std::string_view search_term);

}  // namespace elasticsearch_schema
