#pragma once
#include <utility>
#include <variant>

// match(value, [](const One& one) {...}, [](const Other& other) {...}): one function for each alternative of a variant.
template <class Variant, class... Cases>
decltype(auto) match(Variant&& variant, Cases&&... cases) {
  struct Overloaded : std::decay_t<Cases>... {
    using std::decay_t<Cases>::operator()...;
  };
  return std::visit(Overloaded{std::forward<Cases>(cases)...}, std::forward<Variant>(variant));
}
