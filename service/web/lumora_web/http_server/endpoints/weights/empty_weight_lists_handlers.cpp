// Weights can no longer be featured or searched, but clients still request these lists. The requests are validated, and
// the results are always empty.
#include "schema/public/enums/model_weights.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/web_utils/list_pages.h"

using FixedResult = Result<http::Response, CommonWebError>;

namespace {

struct ListFeaturedWeightsQueryParams {
  reflect::Flattened<CursorPageParams> page;
  std::optional<std::string> filter_weights_categories, filter_weights_types;
};

FixedResult list_featured_weights(Call&, Query<ListFeaturedWeightsQueryParams>) {
  return json_response(R"({"success":true,"results":[]})");
}

enum class SearchModelWeightsSortField : uint8_t {
  MatchScore,
  CreatedAt,
  UsageCount,
  BookmarkCount,
  PositiveRatingCount
};
constexpr auto words_of(SearchModelWeightsSortField) {
  return words("match_score", "created_at", "usage_count", "bookmark_count", "positive_rating_count");
}
enum class SearchModelWeightsSortDirection : uint8_t { Ascending, Descending };
constexpr auto words_of(SearchModelWeightsSortDirection) { return words("ascending", "descending"); }

struct SearchModelWeightsRequest {
  std::string search_term;
  std::optional<WeightsType> weight_type;
  std::optional<WeightsCategory> weight_category;
  std::optional<std::string> ietf_language_subtag;
  std::optional<uint64_t> minimum_score;
  std::optional<SearchModelWeightsSortField> sort_field;
  std::optional<SearchModelWeightsSortDirection> sort_direction;
};

template <class Request>
FixedResult search_model_weights_impl(Call&, Request) {
  return json_response(R"({"success":true,"weights":[]})");
}

}  // namespace

http::Response list_featured_weights_handler(Call& call) { return answer(call, list_featured_weights); }
http::Response search_model_weights_http_get_handler(Call& call) {
  return answer(call, search_model_weights_impl<Query<SearchModelWeightsRequest>>);
}
http::Response search_model_weights_http_post_handler(Call& call) {
  return answer(call, search_model_weights_impl<SearchModelWeightsRequest>);
}
