/*
 * Builds one JSON query from the search arguments, sends it to the index media_files_v1 and
 * returns the decoded hits. The filters go under "must": the one on is_deleted is added in every
 * search, the others only if the caller set them. The title clauses stand beside them under
 * "should", so they change the order of the hits but not which files are found.
 */
#include "schema/database/elasticsearch_schema/search_media_files.h"

#include <boost/json.hpp>

#include "schema/database/elasticsearch_schema/title_clauses.h"

namespace elasticsearch_schema {

using boost::json::array;
using boost::json::object;

static object term(std::string_view field, boost::json::value_ref value) { return {{"term", object{{field, value}}}}; }

template <Enumeration E>
static void add_any_of(array& filters, std::string_view field, const std::set<E>& accepted) {
  if (accepted.empty()) return;
  array terms;
  for (E value : accepted) terms.push_back(term(field, to_str(value)));
  // A bool with only "should" clauses needs at least one match, so {Video, Image} accepts both
  // classes.
  filters.push_back(object{{"bool", object{{"should", std::move(terms)}}}});
}

Result<std::vector<MediaFileDocument>> search_media_files(const elasticsearch::Client& client, const SearchArgs& args) {
  array filters{term("is_deleted", false)};
  // This tests whether a value is present, not whether it is true: false asks for files that
  // aren't featured.
  if (args.maybe_is_featured) filters.push_back(term("is_featured", *args.maybe_is_featured));
  if (args.maybe_creator_user_token)
    filters.push_back(term("maybe_creator_user_token", args.maybe_creator_user_token->text));
  add_any_of(filters, "media_class", args.media_classes);
  add_any_of(filters, "media_type", args.media_types);
  add_any_of(filters, "maybe_engine_category", args.engine_categories);

  object wanted{{"must", std::move(filters)}, {"should", title_clauses("maybe_title", args.search_term)}};
  object query{{"query", object{{"bool", object{{"must", array{object{{"bool", std::move(wanted)}}}}}}}}};
  return elasticsearch::search<MediaFileDocument>(client, "media_files_v1", boost::json::serialize(query), 30);
}

}  // namespace elasticsearch_schema
