/*
 * Checks texts that users enter, such as profile fields, titles, URLs and idempotency tokens, and
 * describes the first problem found. The profile fields share one procedure: each supplies a rule
 * with its limits and pattern, and check() applies it, size first. The website must also pass the
 * test for script URLs. Rules and patterns are static, so they are compiled once.
 */
#include "service/web/lumora_web/http_server/validations/texts.h"

#include <re2/re2.h>

#include "lib/log/log.h"
#include "lib/text/text.h"
#include "lib/url_utils/bad_download_url.h"

namespace {

struct TextRule {
  std::string_view what;
  size_t shortest, longest;  // in bytes, without the sign
  char sign;                 // may precede the text, or 0
  RE2 pattern;               // must match the whole text
};

Result<void, InvalidInput> check(std::string_view text, const TextRule& rule) {
  // A rule without a sign has 0 here, which switches this off.
  bool has_sign = rule.sign && text.starts_with(rule.sign);
  // Subtracts one if there is a sign. This can't wrap around, since a text with a sign has at
  // least one byte.
  auto size = text.size() - has_sign;
  if (size < rule.shortest) return fail(InvalidInput{fmt::format("{} is too short", rule.what)});
  if (size > rule.longest) return fail(InvalidInput{fmt::format("{} is too long", rule.what)});
  if (!RE2::FullMatch({text.data(), text.size()}, rule.pattern))
    return fail(InvalidInput{fmt::format("{} invalid", rule.what)});
  return {};
}

}  // namespace

bool is_script_url(std::string_view url) {
  auto plain = to_ascii_lower(url);
  // " Java\tScript:alert(1)" becomes "javascript:alert(1)". The parameter must be unsigned: as
  // negative chars, the bytes of non-ASCII letters would be erased too.
  std::erase_if(plain, [](unsigned char c) { return c <= ' ' || c == 0x7F; });
  // The colon belongs to the comparison, so "database.example" isn't mistaken for a data URL.
  return plain.starts_with("javascript:") || plain.starts_with("data:") || plain.starts_with("vbscript:");
}

Result<void, InvalidInput> validate_profile_website_url(std::string_view text) {
  // The dot doesn't match a line break, so this pattern still rejects texts of more than one line.
  static const TextRule rule{"website url", 3, 200, 0, ".*"};
  TRY(check(text, rule));
  if (is_script_url(text)) return fail(InvalidInput{"website url invalid"});
  return {};
}

Result<void, InvalidInput> validate_profile_github_username(std::string_view text) {
  static const TextRule rule{"github username", 1, 39, 0, "[a-zA-Z0-9\\-]{1,39}"};
  return check(text, rule);
}

Result<void, InvalidInput> validate_profile_twitch_username(std::string_view text) {
  static const TextRule rule{"twitch username", 4, 25, 0, "[a-zA-Z0-9]{4,25}"};
  return check(text, rule);
}

Result<void, InvalidInput> validate_profile_cashapp_username(std::string_view text) {
  static const TextRule rule{"cashapp username", 1, 20, '$', "\\$?.{1,20}"};
  return check(text, rule);
}

Result<void, InvalidInput> validate_profile_discord_username(std::string_view text) {
  // Here "@" counts towards the size, because the rule has no sign. "@a" therefore passes the
  // lower limit of 2 but fails the pattern, which wants two characters after the "@".
  static const TextRule rule{"discord username", 2, 40, 0, "@?[^#@:]{2,32}(#[0-9]{4})?"};
  return check(text, rule);
}

Result<void, InvalidInput> validate_profile_twitter_username(std::string_view text) {
  // "@abc" has three bytes without its sign and is too short, while "@" with 15 letters still
  // fits.
  static const TextRule rule{"twitter username", 4, 15, '@', "@?[A-Za-z0-9_]{4,15}"};
  return check(text, rule);
}

Result<void, InvalidInput> validate_length(std::string_view what, std::string_view text, size_t longest) {
  // Truncating changes the text only if it is too long, so equality means that it fits.
  if (truncate_str(text, longest) == text) return {};
  return fail(InvalidInput{fmt::format("{} too long (max {} chars)", what, longest)});
}

Result<void, InvalidInput> validate_model_title(std::string_view title) {
  if (title.size() <= 2) return fail(InvalidInput{"title is too short"});
  if (title.size() > 200) return fail(InvalidInput{"title is too long"});
  return {};
}

Result<Visibility, InvalidInput> read_record_visibility(const std::optional<std::string>& text) {
  // Only a missing text gets the default. An empty one is looked up as it is.
  if (auto visibility = find_str<Visibility>(text.value_or("public"))) return *visibility;
  return fail(InvalidInput{"bad record visibility"});
}

Result<void, InvalidInput> validate_model_download_url(std::string_view url) {
  auto is_bad = is_bad_tts_model_download_url(url);
  if (!is_bad) log_warn("Error parsing url: {}", is_bad.error().display());
  // A URL that can't be parsed counts as bad, so an error never lets it through.
  if (is_bad.value_or(true)) return fail(InvalidInput{"Bad model download URL"});
  return {};
}

Result<void, InvalidInput> validate_idempotency_token_format(std::string_view token) {
  // Either 32 letters and digits, or 36 characters that may include hyphens. Where the hyphens
  // stand isn't checked, but a text of 32 with a hyphen fails.
  static const RE2 expected_format("([a-zA-Z0-9]{32})|([a-zA-Z0-9\\-]{36})");
  if (RE2::FullMatch({token.data(), token.size()}, expected_format)) return {};
  return fail(InvalidInput{"idempotency token does not match the expected format"});
}
