#pragma once
#include <string>
#include <string_view>

// Replaces every `what` in the text. Does nothing if `what` is empty.
inline void replace_all(std::string& text, std::string_view what, std::string_view by) {
  if (what.empty()) return;
  for (size_t at = 0; (at = text.find(what, at)) != text.npos; at += by.size()) text.replace(at, what.size(), by);
}
