#include "lib/text/slurs.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include <unordered_set>

#include "lib/text/ascii.h"
#include "lib/text/text.h"

// Words that people also use harmlessly don't belong here.
static const std::unordered_set<std::string_view> banned = {
    "beaner",    "beaners",    "chink",      "chinks",  "darkie",   "darkies",  "fag",        "fags",        "faggot",
    "faggots",   "faggy",      "gook",       "gooks",   "jigaboo",  "jigaboos", "kike",       "kikes",       "nigga",
    "niggas",    "nigger",     "niggers",    "niglet",  "niglets",  "paki",     "pakis",      "raghead",     "ragheads",
    "retard",    "retards",    "sandnigger", "shemale", "shemales", "spic",     "spics",      "spick",       "spicks",
    "towelhead", "towelheads", "trannies",   "tranny",  "wetback",  "wetbacks", "zipperhead", "zipperheads",
};

static std::string without_accents(std::string_view text) {
  UErrorCode status = U_ZERO_ERROR;
  auto from = icu::UnicodeString::fromUTF8(icu::StringPiece(text.data(), static_cast<int32_t>(text.size())));
  auto decomposed = icu::Normalizer2::getNFKDInstance(status)->normalize(from, status);
  std::string plain;
  for (int32_t i = 0; i < decomposed.length(); i = decomposed.moveIndex32(i, 1)) {
    UChar32 character = decomposed.char32At(i);
    if (u_charType(character) == U_NON_SPACING_MARK) continue;
    if (auto ascii = latin_to_ascii(character)) plain += *ascii;
    else icu::UnicodeString(character).toUTF8String(plain);
  }
  return plain;
}

bool contains_slurs(std::string_view text) {
  auto plain = to_lower(without_accents(text));
  std::string_view rest = trim(plain);
  while (!rest.empty()) {
    auto word = rest.substr(0, find_space(rest));
    if (banned.contains(word)) return true;
    rest = trim(rest.substr(word.size()));
  }
  return false;
}
