#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A BCP 47 language tag: "en-US" as it was written, and "en".
struct LanguageTag {
  std::string text, primary_language;
};

std::optional<LanguageTag> parse_language_tag(std::string_view text);
// The tags of an Accept-Language list in their order, without quality factors; what does not parse is logged.
std::vector<LanguageTag> parse_accept_language(std::string_view text);

// As models keep it, in whatever case it was written: "en-GB" for "EN-gb". None for a language that they can't have.
std::optional<LanguageTag> get_canonicalized_language_tag_for_model(std::string_view text);
