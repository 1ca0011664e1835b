#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A BCP 47 language tag, such as "en-US", as it was written, and its primary language, "en".
struct LanguageTag {
  std::string text, primary_language;
};

std::optional<LanguageTag> parse_language_tag(std::string_view text);
// Returns the tags of an Accept-Language header in order, without quality factors. Invalid ones are only logged.
std::vector<LanguageTag> parse_accept_language(std::string_view text);

// Returns the tag in the spelling that is stored for models, such as "en-GB" for "EN-gb". Returns nullopt if models
// can't have this language.
std::optional<LanguageTag> get_canonicalized_language_tag_for_model(std::string_view text);
