// Weights can no longer be featured or searched, but clients still request these lists. The requests are validated, and
// the results are always empty.
#include "schema/public/enums/model_weights.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/web_utils/list_pages.h"

namespace {

struct ListFeaturedWeightsQueryParams {
  reflect::Flattened<CursorPageParams> page;
  std::optional<std::string> filter_weights_categories, filter_weights_types;
};

struct ListFeaturedWeightsSuccessResponse {
  bool success = true;
  std::vector<json::Raw> results;
};

Result<ListFeaturedWeightsSuccessResponse, CommonWebError> list_featured_weights(
    Call&, Query<ListFeaturedWeightsQueryParams>) {
  return ListFeaturedWeightsSuccessResponse{};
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

struct SearchModelWeightsSuccessResponse {
  bool success = true;
  std::vector<json::Raw> weights;
};

template <class Request>
Result<SearchModelWeightsSuccessResponse, CommonWebError> search_model_weights_impl(Call&, Request) {
  return SearchModelWeightsSuccessResponse{};
}

}  // namespace

http::Response list_featured_weights_handler(Call& call) { return answer(call, list_featured_weights); }
http::Response search_model_weights_http_get_handler(Call& call) {
  return answer(call, search_model_weights_impl<Query<SearchModelWeightsRequest>>);
}
http::Response search_model_weights_http_post_handler(Call& call) {
  return answer(call, search_model_weights_impl<SearchModelWeightsRequest>);
}
