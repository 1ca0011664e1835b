#pragma once
#include <utility>
#include <variant>

// Calls the function for the alternative that a variant holds:
//
//   match(value, [](const One& one) {...}, [](const Other& other) {...});
template <class Variant, class... Cases>
decltype(auto) match(Variant&& variant, Cases&&... cases) {
  struct Overloaded : std::decay_t<Cases>... {
    using std::decay_t<Cases>::operator()...;
  };
  return std::visit(Overloaded{std::forward<Cases>(cases)...}, std::forward<Variant>(variant));
}
