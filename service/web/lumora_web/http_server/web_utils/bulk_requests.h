#pragma once
// Helpers for requests that name many items at once.
#include <set>

#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

inline Result<void, CommonWebError> refuse_too_many(size_t count, std::string_view things, size_t most = 500) {
  if (count <= most) return {};
  return fail(CommonWebError::bad_input(fmt::format("too many {} in one request (max {})", things, most)));
}

// Removes repeated elements. The others keep their order.
template <class T>
std::vector<T> without_duplicates(std::vector<T> list) {
  std::set<T> seen;
  std::erase_if(list, [&](const T& one) { return !seen.insert(one).second; });
  return list;
}
