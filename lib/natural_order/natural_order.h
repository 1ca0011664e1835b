#pragma once
#include <compare>
#include <string_view>

// The order in which people look names up: "model 2" before "Model 10", accents and case ignored, punctuation first.
// Only identical texts are equal.
//
//   std::ranges::stable_sort(voices, [](auto& a, auto& b) { return natural_order(a.title, b.title) < 0; });
std::strong_ordering natural_order(std::string_view a, std::string_view b);
