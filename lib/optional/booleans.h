#pragma once
// Answers that may be yes, no or unknown.
#include <functional>
#include <optional>
#include <vector>

// Asks in order and no further than the first yes. No when somebody said so, none when nobody knew.
inline std::optional<bool> lazy_any_option_true(const std::vector<std::function<std::optional<bool>()>>& questions) {
  std::optional<bool> answer;
  for (const auto& ask : questions) {
    auto said = ask();
    if (said == true) return true;
    if (said) answer = false;
  }
  return answer;
}

inline std::optional<bool> optional_false_to_none(std::optional<bool> value) {
  return value == true ? value : std::nullopt;
}
