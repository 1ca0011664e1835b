#pragma once
// Functions for values that are true, false or unknown.
#include <functional>
#include <optional>
#include <vector>

// Calls the functions in order until one returns true. If none does, returns false if at least one returned false, and
// nullopt if all returned nullopt.
inline std::optional<bool> lazy_any_option_true(const std::vector<std::function<std::optional<bool>()>>& questions) {
  std::optional<bool> answer;
  for (const auto& ask : questions) {
    auto result = ask();
    if (result == true) return true;
    if (result) answer = false;
  }
  return answer;
}

inline std::optional<bool> optional_false_to_none(std::optional<bool> value) {
  return value == true ? value : std::nullopt;
}
