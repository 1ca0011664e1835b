#pragma once
// Lists of what a user owns, from the newest row to the oldest:
//
//   auto page = TRY(own_list(call, "tags_list", *query, [&](std::optional<uint64_t> cursor, uint32_t limit) {
//     return list_tags_for_user(call.server.mysql, user.user_token, cursor, limit);
//   }));
//
// The cursor contains the list's name, so that a list rejects the cursors of other lists.
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

struct OwnListParams {
  std::optional<std::string> cursor;
  std::optional<uint32_t> limit;

  uint32_t page_size() const { return std::min(limit.value_or(100), 1000U); }
};

template <class Row>
struct OwnListPage {
  std::vector<Row> rows;
  std::optional<std::string> maybe_cursor;  // set if the page is full, even if no rows follow
};

Result<std::optional<uint64_t>, CommonWebError> read_own_list_cursor(const Call& call, std::string_view list,
                                                                     const std::optional<std::string>& cursor);
Result<std::string, CommonWebError> own_list_cursor(const Call& call, std::string_view list, uint64_t last_id);

template <class Fetch, class Rows = typename std::invoke_result_t<Fetch, std::optional<uint64_t>, uint32_t>::value_type>
Result<OwnListPage<typename Rows::value_type>, CommonWebError> own_list(const Call& call, std::string_view list,
                                                                        const OwnListParams& params, Fetch fetch) {
  auto cursor = TRY(read_own_list_cursor(call, list, params.cursor));
  OwnListPage<typename Rows::value_type> page;
  page.rows = TRY(fetch(cursor, params.page_size()));
  if (page.rows.empty() || page.rows.size() < params.page_size()) return page;
  const auto& last = page.rows.back();
  if constexpr (requires { last.file; }) page.maybe_cursor = TRY(own_list_cursor(call, list, last.file.id));
  else page.maybe_cursor = TRY(own_list_cursor(call, list, last.id));
  return page;
}
