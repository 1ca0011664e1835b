#pragma once
#include <compare>
#include <string_view>

// Compares names in the order that people expect: "model 2" comes before "Model 10", and punctuation comes first.
// Accents and case only matter if there is no other difference. Only identical texts are equal.
//
//   std::ranges::stable_sort(voices, [](auto& a, auto& b) { return natural_order(a.title, b.title) < 0; });
std::strong_ordering natural_order(std::string_view a, std::string_view b);
