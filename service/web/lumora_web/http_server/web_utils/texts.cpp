#include "service/web/lumora_web/http_server/web_utils/texts.h"

#include <unicode/regex.h>
#include <unicode/utf8.h>

#include "lib/text/replace_all.h"
#include "lib/text/text.h"

namespace {

// Replaces every match of a pattern. Digits, white space and word characters of all scripts are recognized.
//
// Lists compute a slug per row, so each pattern must take linear time. That is why the patterns for the end of the text
// only match from the start of a run, "(?<!x)x++$".
class Replacement {
 public:
  Replacement(const char16_t* pattern, const char16_t* by) : by_(by) {
    auto status = U_ZERO_ERROR;
    UParseError where;
    pattern_.reset(icu::RegexPattern::compile(pattern, 0, where, status));
  }
  icu::UnicodeString in(const icu::UnicodeString& text) const {
    auto status = U_ZERO_ERROR;
    std::unique_ptr<icu::RegexMatcher> matcher(pattern_->matcher(text, status));
    return matcher->replaceAll(by_, status);
  }

 private:
  std::unique_ptr<icu::RegexPattern> pattern_;
  icu::UnicodeString by_;
};

icu::UnicodeString trimmed(const icu::UnicodeString& text) {
  static const Replacement ends(u"^\\p{White_Space}+|(?<!\\p{White_Space})\\p{White_Space}++$", u"");
  return ends.in(text);
}

}  // namespace

std::optional<std::string> title_to_url_slug(std::string_view title) {
  // The second alternative keeps a text in which nothing is closed. Otherwise, each "[" in it would be tried in turn.
  static const Replacement parens_and_brackets(u"[(\\[][^\\\\()]*[)\\]]|([(\\[][^\\\\()]*+)", u"$1");
  static const Replacement version(u"v(er(si[oó]n)?)?\\p{White_Space}*\\d+\\.?\\d*", u"");
  static const Replacement punctuation(u"[!\"#%&'()+,./:;<=>?@\\[\\]^`{|}~]", u" ");
  static const Replacement control_codes(u"[\\u0000-\\u001F\\u007F-\\u009F]", u"");
  static const Replacement spaces_and_dashes(u"[\\p{White_Space}\\-]+", u"-");
  static const Replacement ending_noise(u"(?<!\\W)\\W++$", u"");

  auto text = icu::UnicodeString::fromUTF8(to_lower(trim(title)));
  text = trimmed(parens_and_brackets.in(text));
  text = trimmed(punctuation.in(version.in(text)));
  text = trimmed(control_codes.in(text));
  text = ending_noise.in(trimmed(spaces_and_dashes.in(text)));

  std::string slug;
  text.toUTF8String(slug);
  if (slug.empty()) return std::nullopt;
  return slug.size() > 100 ? truncate_str(slug, 100) : slug;
}

bool text_contains_cjk(std::string_view text) {
  static constexpr std::pair<UChar32, UChar32> ranges[] = {
      {0x1100, 0x11FF}, {0x3040, 0x309F}, {0x30A0, 0x30FF},   {0x3130, 0x318F}, {0x31F0, 0x31FF},
      {0x3400, 0x4DBF}, {0x4E00, 0x9FFF}, {0xA960, 0xA97F},   {0xAC00, 0xD7AF}, {0xD7B0, 0xD7FF},
      {0xF900, 0xFAFF}, {0xFF66, 0xFF9D}, {0x20000, 0x2FA1F},
  };
  auto size = static_cast<int32_t>(text.size());
  for (int32_t next = 0; next < size;) {
    UChar32 c;
    U8_NEXT(text.data(), next, size, c);
    if (std::ranges::any_of(ranges, [c](auto range) { return c >= range.first && c <= range.second; })) return true;
  }
  return false;
}

std::optional<std::string> maybe_filter_model_name(std::optional<std::string> name) {
  static constexpr std::pair<std::string_view, std::string_view> public_names[] = {
      {"sadtalker", "faceanimator"},  {"sad-talker", "face-animator"}, {"sad_talker", "face_animator"},
      {"vall-e-x", "voice_designer"}, {"vall_e_x", "voice_designer"},  {"vallex", "voice_designer"},
  };
  if (name)
    for (auto [internal, known] : public_names) replace_all(*name, internal, known);
  return name;
}

std::optional<MediaFileToken> empty_media_file_token_to_null(std::optional<MediaFileToken> token) {
  return token && trim(token->text).empty() ? std::nullopt : token;
}
