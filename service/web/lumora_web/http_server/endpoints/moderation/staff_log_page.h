#pragma once
// Like own_list(), but for logs of what staff did: the default page is shorter, and the rows have no IDs.
#include "service/web/lumora_web/http_server/web_utils/own_lists.h"

template <class Fetch, class Rows = typename std::invoke_result_t<Fetch, std::optional<uint64_t>, uint32_t>::value_type,
          class Details = decltype(Rows::value_type::details)>
Result<OwnListPage<Details>, CommonWebError> staff_log_page(const Call& call, std::string_view list,
                                                            OwnListParams params, Fetch fetch) {
  params.limit = params.limit.value_or(50);
  auto found = TRY(own_list(call, list, params, fetch));
  OwnListPage<Details> page{.maybe_cursor = std::move(found.maybe_cursor)};
  for (auto& row : found.rows) page.rows.push_back(std::move(row.details));
  return page;
}
