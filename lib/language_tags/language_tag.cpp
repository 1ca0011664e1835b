/*
 * Parses language tags with ICU and looks them up among the languages that models can have. Each
 * result goes through parse_language_tag(), whether its text comes from a header or from the list,
 * so callers get either a tag that ICU accepts as a whole or none.
 */
#include "lib/language_tags/language_tag.h"

#include <unicode/uloc.h>

#include "lib/log/log.h"
#include "lib/reflect/words.h"
#include "lib/text/text.h"

std::optional<LanguageTag> parse_language_tag(std::string_view text) {
  char locale[ULOC_FULLNAME_CAPACITY];
  int32_t parsed_length = 0;
  auto status = U_ZERO_ERROR;
  std::string tag(text);
  // ICU ignores the first malformed subtag and all that follow without reporting an error. So the
  // parsed length must equal the size of the text, or the valid start of a bad tag would pass.
  uloc_forLanguageTag(tag.c_str(), locale, sizeof locale, &parsed_length, &status);
  if (U_FAILURE(status) || tag.empty() || static_cast<size_t>(parsed_length) != tag.size()) return std::nullopt;
  return LanguageTag{.text = tag, .primary_language = to_ascii_lower(text.substr(0, text.find('-')))};
}

std::vector<LanguageTag> parse_accept_language(std::string_view text) {
  std::vector<LanguageTag> tags;
  for (auto entry : comma_separated(text)) {
    if (auto tag = parse_language_tag(trim(entry.substr(0, entry.find(';'))))) tags.push_back(*std::move(tag));
    else log_warn("Could not parse language {}: not a BCP 47 language tag", quoted_text(entry));
  }
  return tags;
}

static constexpr std::string_view languages_of_models[] = {
    "ar",    "ar-EG", "ar-SA", "cs",    "cs-CZ", "da",    "da-DK", "de",    "de-AT", "de-CH", "de-DE", "el",
    "el-GR", "en",    "en-AU", "en-CA", "en-GB", "en-IE", "en-IN", "en-NZ", "en-US", "en-ZA", "es",    "es-419",
    "es-AR", "es-CL", "es-CO", "es-ES", "es-MX", "es-US", "fi",    "fi-FI", "fr",    "fr-BE", "fr-CA", "fr-CH",
    "fr-FR", "he",    "he-IL", "hi",    "hi-IN", "hu",    "hu-HU", "id",    "id-ID", "it",    "it-CH", "it-IT",
    "ja",    "ja-JP", "ko",    "ko-KR", "nl",    "nl-BE", "nl-NL", "no",    "no-NO", "pl",    "pl-PL", "pt",
    "pt-BR", "pt-PT", "ro",    "ro-RO", "ru",    "ru-RU", "sv",    "sv-SE", "th",    "th-TH", "tr",    "tr-TR",
    "uk",    "uk-UA", "vi",    "vi-VN", "zh",    "zh-CN", "zh-HK", "zh-TW"};

std::optional<LanguageTag> get_canonicalized_language_tag_for_model(std::string_view text) {
  // Ignores case in the comparison, but parses the spelling from the list. The whole tag must
  // match: "en-XX" doesn't fall back to "en".
  auto known = std::ranges::find(languages_of_models, to_ascii_lower(text), to_ascii_lower);
  return known == std::end(languages_of_models) ? std::nullopt : parse_language_tag(*known);
}
