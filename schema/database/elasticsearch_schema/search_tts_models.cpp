/*
 * Builds a JSON query for the index tts_model_v1 from a title and, if given, a language, and
 * returns the decoded hits.
 */
#include "schema/database/elasticsearch_schema/search_tts_models.h"

#include <boost/json.hpp>

#include "schema/database/elasticsearch_schema/title_clauses.h"

namespace elasticsearch_schema {

using boost::json::array;
using boost::json::object;

Result<std::vector<TtsModelDocument>> search_tts_models(
    const elasticsearch::Client& client, std::string_view search_term,
    const std::optional<std::string>& maybe_ietf_primary_language_subtag) {
  array must;
  if (const auto& language = maybe_ietf_primary_language_subtag)
    must.push_back(object{{"match", object{{"ietf_primary_language_subtag", *language}}}});
  // The title clauses have their own bool without "must", so at least one has to match.
  must.push_back(object{{"bool", object{{"should", title_clauses("title", search_term)}}}});
  object query{{"query", object{{"bool", object{{"must", std::move(must)}}}}}};
  // The request names no size, so Elasticsearch returns at most 10 hits.
  return elasticsearch::search<TtsModelDocument>(client, "tts_model_v1", boost::json::serialize(query));
}

}  // namespace elasticsearch_schema
