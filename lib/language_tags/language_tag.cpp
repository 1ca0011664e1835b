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
