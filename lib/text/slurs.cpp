/*
 * Splits a text at white space, reduces each word to lower-case ASCII without accents, and looks
 * it up in a fixed set. Characters are decomposed first, then stripped of accents and replaced by
 * similar ASCII letters, so that variants of a letter compare equal. A word counts only as a
 * whole, never as a part of a longer one.
 */
#include "lib/text/slurs.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include "lib/runtime/runtime.h"
#include "lib/text/ascii.h"
#include "lib/text/text.h"

// Don't add words that also have a harmless meaning.
static const std::set<std::string_view> banned = {
    "beaner",    "beaners",    "chink",    "chinks",   "darkie",  "darkies",  "fag",        "fags",
    "faggot",    "faggots",    "faggy",    "gook",     "gooks",   "jigaboo",  "jigaboos",   "kike",
    "kikes",     "nigga",      "niggas",   "nigger",   "niggers", "niglet",   "niglets",    "raghead",
    "ragheads",  "sandnigger", "shemale",  "shemales", "spic",    "spics",    "spick",      "spicks",
    "towelhead", "towelheads", "trannies", "tranny",   "wetback", "wetbacks", "zipperhead", "zipperheads",
};

// Decomposes one character at a time, because in a whole text the library would sort each run of accents, in quadratic
// time.
static icu::UnicodeString decomposed(UChar32 character) {
  UErrorCode status = U_ZERO_ERROR;
  icu::UnicodeString parts;
  // A character without a decomposition stands for itself.
  if (!icu::Normalizer2::getNFKDInstance(status)->getDecomposition(character, parts)) parts.setTo(character);
  return parts;
}

static void append_without_accents(std::string& word, UChar32 character) {
  constexpr size_t longer_than_any_banned = 32;
  // Accents are separate characters after the decomposition, so skipping them leaves the plain
  // letter. Long words stop growing, which bounds the memory. They can't match anyway, because the
  // longest banned word has 11 letters.
  if (word.size() >= longer_than_any_banned || u_charType(character) == U_NON_SPACING_MARK) return;
  // The table has no plain ASCII, so that is copied directly. An unknown character becomes "?",
  // which keeps its place, so the letters around it don't join into another word.
  if (character < 0x80) word += static_cast<char>(character);
  else word += latin_to_ascii(character).value_or("?");
}

static bool has_banned_word(std::string_view text) {
  auto from = icu::UnicodeString::fromUTF8(icu::StringPiece(text.data(), static_cast<int32_t>(text.size())));
  std::string word;
  // Also empties the word, so that the next one starts afresh.
  auto end_word = [&] { return banned.contains(to_ascii_lower(std::exchange(word, {}))); };
  // The string is UTF-16, so moveIndex32 steps over both halves of a character that needs two
  // units.
  for (int32_t i = 0; i < from.length(); i = from.moveIndex32(i, 1)) {
    auto parts = decomposed(from.char32At(i));
    for (int32_t j = 0; j < parts.length(); j = parts.moveIndex32(j, 1)) {
      if (!u_isUWhiteSpace(parts.char32At(j))) append_without_accents(word, parts.char32At(j));
      else if (end_word()) return true;
    }
  }
  // The last word has no white space after it and is still unchecked.
  return end_word();
}

bool contains_slurs(std::string_view text) {
  constexpr size_t about_a_millisecond = 16 * 1024;
  // Longer texts are offloaded, so that the calling thread isn't kept busy with them. The lambda
  // only refers to the text, which must stay alive until the result is there.
  if (text.size() < about_a_millisecond) return has_banned_word(text);
  return runtime::offload([&] { return has_banned_word(text); });
}
