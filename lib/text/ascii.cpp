/*
 * Looks up single characters in a table that is written by result, for easy reading, and turned
 * around into a hash map for searching.
 */
#include "lib/text/ascii.h"

// To add a character, put it in the row of its replacement. If it is in two rows, the first one
// counts, because emplace keeps an existing entry.
static constexpr std::pair<std::string_view, std::u32string_view> LATIN_TO_ASCII_CHARACTER_MAP[] = {
    {"A", U"ÀÁÂÃÄÅĀĂĄ"}, {"a", U"ªàáâãäåāăąǎạ"}, {"AE", U"Æ"},      {"ae", U"æ"},
    {"b", U"ß"},         {"C", U"ÇĆĈĊČ"},        {"c", U"çćĉċč"},   {"D", U"ÐĎ"},
    {"d", U"ðď"},        {"E", U"ÈÉÊË"},         {"e", U"èéêëēəẹ"}, {"g", U"ğ"},
    {"I", U"ÌÍÎÏİ"},     {"i", U"ìíîïīıǐ"},      {"N", U"Ñ"},       {"n", U"ñᴺ"},
    {"O", U"ÒÓÔÕÖØǑ"},   {"o", U"ºòóôõöøōǒο"},   {"P", U"Þ"},       {"p", U"þ"},
    {"s", U"śşš"},       {"U", U"ÙÚÛÜƱǓ"},       {"u", U"ùúûüưǔ"},  {"v", U"ν"},
    {"Y", U"ÝƳ"},        {"y", U"ýÿƴ"},          {"Z", U"Ƶ"},       {"z", U"ż"},
};

std::optional<std::string_view> latin_to_ascii(char32_t character) {
  // Filled at the first call, which C++ makes thread-safe. The values point to string literals, so
  // the returned view stays valid.
  static const auto letters = [] {
    std::unordered_map<char32_t, std::string_view> letters;
    for (auto [ascii, characters] : LATIN_TO_ASCII_CHARACTER_MAP)
      for (char32_t each : characters) letters.emplace(each, ascii);
    return letters;
  }();
  auto found = letters.find(character);
  // Plain ASCII letters aren't in the table either, so callers must handle them before or treat
  // nullopt as "unchanged".
  return found == letters.end() ? std::nullopt : std::optional(found->second);
}
