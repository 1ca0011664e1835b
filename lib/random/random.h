#pragma once
// Random values that are safe to use as secrets. None of these functions can fail.
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

void fill_random(std::span<unsigned char> bytes);
uint64_t random_below(uint64_t bound);  // from 0 to bound - 1, all equally likely
std::string random_characters(std::string_view alphabet, size_t count);

// Characters that are easy to distinguish: digits and lower-case letters without i, l, o and u.
inline constexpr std::string_view crockford_lower = "0123456789abcdefghjkmnpqrstvwxyz";
std::string crockford_entropy_lower(size_t count);

std::string generate_random_uuid();  // version 4, in lower case with hyphens
