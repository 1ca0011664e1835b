/*
 * Splits the text into clusters, which are what a reader sees as single characters, and replaces
 * each one that consists of a single code point. Other clusters are copied as they are. A last
 * pass over the bytes removes whatever is still not ASCII, so the earlier steps needn't care about
 * symbols that they don't know.
 */
#include "lib/deprecated/tts_common/clean_symbols.h"

#include <unicode/brkiter.h>

#include "lib/text/ascii.h"

// Each code point in `symbols` is replaced by the whole `text`. They are a set, not a sequence.
struct Replacement {
  std::u32string_view symbols;
  std::string_view text;
};

// The texts must be ASCII, or the last pass would remove them. Words have spaces around them so
// that they don't merge with their neighbours: "90°" becomes "90 degrees ".
static constexpr Replacement REPLACEMENTS[] = {
    {U"\u00A0\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200A\u200B\u200C\u200D\u2028\u2029\u205F\u2588\u2800\u3000"
     U"\u3164\uFEFF",
     " "},
    {U"\u00B7\u2022", " "},  // bullets
    {U"`\u00B4\u2018\u2019\u201A\u201B", "'"},
    {U"\u00A8\u201C\u201D\u201E\u201F\u301D\u301E\u301F\uFF02", "\""},
    {U"\u00AD\u2010\u2011\u2013\u2014\u2015\u2E3A\u2E3B\uFE58\uFE63\uFF0D", "-"},
    {U"\u00A1\uFF01", "!"},
    {U"\u00BF", "?"},
    {U"\u2024\u3002", "."},
    {U"\u2025", ".."},
    {U"\u2026", "..."},
    {U"\u203C", "!!"},
    {U"\u203D", "!?"},
    {U"\u3001\uFF0C", ","},
    {U"\uFF5E", "~"},
    {U"\u00AA", "a"},
    {U"\u00BA", "o"},
    // Spelled so that the voice models pronounce them correctly.
    {U"\u00A9", " copyright "},
    {U"\u00B0", " degrees "},
    {U"\u03C0", " pie "},
    {U"\u2122", " trademark "},
    {U"\U0001F33D", " corn on the cobb "},
    {U"\U0001F436", " dog face "},
    {U"\U0001F44C", " okay "},
    {U"\U0001F4A6", " splashing sweat "},
    {U"\U0001F4A9", " poop "},
    {U"\U0001F4AF", " hundred points "},
    {U"\U0001F525", " fire "},
    {U"\U0001F530", " japanese symbol for beginner "},
    {U"\U0001F602", " face with tears of joy "},
    {U"\U0001F60D", " heart eyes "},
    {U"\U0001F62D", " loudly crying face "},
    {U"\U0001F633", " flushed face "},
    {U"\U0001F923", " rolling on the floor laughing "},
};

static std::optional<std::string_view> replacement_of(char32_t symbol) {
  for (const auto& [symbols, text] : REPLACEMENTS)
    if (symbols.contains(symbol)) return text;
  // The table is searched first, so its entries take precedence over this general conversion.
  return latin_to_ascii(symbol);
}

// Replaces a symbol only if it is alone. A combining mark, a skin tone or a joiner after it makes it a different
// symbol.
static void append_cleaned(const icu::UnicodeString& cluster, std::string& cleaned) {
  // Counts code points, not UTF-16 units, as most emoji take two units.
  auto replacement = cluster.countChar32() == 1 ? replacement_of(cluster.char32At(0)) : std::nullopt;
  if (replacement) cleaned += *replacement;
  else cluster.toUTF8String(cleaned);
}

std::string clean_symbols(std::string_view text) {
  auto whole = icu::UnicodeString::fromUTF8(icu::StringPiece(text.data(), static_cast<int32_t>(text.size())));
  UErrorCode status = U_ZERO_ERROR;
  std::unique_ptr<icu::BreakIterator> clusters(
      icu::BreakIterator::createCharacterInstance(icu::Locale::getRoot(), status));
  clusters->setText(whole);

  std::string cleaned;
  // The end of one cluster is the start of the next. For an empty text, next() returns DONE at
  // once.
  for (int32_t start = clusters->first(), end; (end = clusters->next()) != icu::BreakIterator::DONE; start = end)
    append_cleaned(whole.tempSubStringBetween(start, end), cleaned);
  std::erase_if(cleaned, [](unsigned char byte) { return byte >= 128; });
  return cleaned;
}
