/*
 * Builds the three title clauses that both searches put under "should". They share one shortened
 * text, and the boosts set their weight: a matching prefix counts 50 times as much as the plain
 * word match.
 */
#include "schema/database/elasticsearch_schema/title_clauses.h"

#include <boost/json.hpp>

#include "lib/text/text.h"

namespace elasticsearch_schema {

using boost::json::object;

// Elasticsearch rejects fuzzy values with many different letters, and texts of more than 1,024 words.
constexpr size_t longest_fuzzy_value = 24, longest_text = 200;  // in characters

boost::json::array title_clauses(std::string_view field, std::string_view search_term) {
  auto text = truncate_str(search_term, longest_text);
  // For the field "title", this gives "title._2gram" and "title._3gram", the subfields that
  // Elasticsearch adds to a search_as_you_type field.
  auto part = [&](std::string_view name) { return fmt::format("{}.{}", field, name); };
  return {
      object{{"fuzzy", object{{field, object{{"value", truncate_str(text, longest_fuzzy_value)}, {"fuzziness", 2}}}}}},
      object{{"match", object{{field, object{{"query", text}, {"boost", 1}}}}}},
      object{{"multi_match", object{{"query", text},
                                    {"type", "bool_prefix"},
                                    {"fields", boost::json::array{field, part("_2gram"), part("_3gram")}},
                                    {"boost", 50}}}},
  };
}

}  // namespace elasticsearch_schema
