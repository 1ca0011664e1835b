#include "lib/text/text.h"

#include <unicode/locid.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/utf8.h>

#include <ranges>

#include "lib/reflect/words.h"
#include "lib/text/parse_number.h"

static bool is_space(UChar32 character) { return character >= 0 && u_isUWhiteSpace(character); }

std::string_view trim(std::string_view text) {
  auto bytes = reinterpret_cast<const uint8_t*>(text.data());
  int32_t start = 0, end = static_cast<int32_t>(text.size());
  UChar32 c;
  while (start < end) {
    int32_t next = start;
    U8_NEXT(bytes, next, end, c);
    if (!is_space(c)) break;
    start = next;
  }
  while (start < end) {
    int32_t previous = end;
    U8_PREV(bytes, start, previous, c);
    if (!is_space(c)) break;
    end = previous;
  }
  return text.substr(start, end - start);
}

size_t find_space(std::string_view text) {
  auto bytes = reinterpret_cast<const uint8_t*>(text.data());
  int32_t position = 0, end = static_cast<int32_t>(text.size());
  while (position < end) {
    int32_t next = position;
    UChar32 c;
    U8_NEXT(bytes, next, end, c);
    if (is_space(c)) break;
    position = next;
  }
  return position;
}

std::string to_ascii_lower(std::string_view text) {
  std::string lower(text);
  for (char& c : lower)
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  return lower;
}

std::string to_lower(std::string_view text) {
  std::string lower;
  icu::UnicodeString::fromUTF8(icu::StringPiece(text.data(), static_cast<int32_t>(text.size())))
      .toLower(icu::Locale::getRoot())
      .toUTF8String(lower);
  return lower;
}

std::string truncate_str(std::string_view text, size_t characters) {
  size_t end = 0;
  for (; end < text.size(); ++end) {
    bool begins_character = (text[end] & 0xC0) != 0x80;
    if (begins_character && characters-- == 0) break;
  }
  return std::string(text.substr(0, end));
}

std::string_view truncate_bytes(std::string_view text, size_t bytes) {
  if (text.size() <= bytes) return text;
  while (bytes && (text[bytes] & 0xC0) == 0x80) --bytes;
  return text.substr(0, bytes);
}

std::string repeated_text(std::string_view text) {
  auto beginning = truncate_bytes(text, 2000);
  return fmt::format("{}{}", beginning, beginning.size() < text.size() ? "…" : "");
}

std::optional<std::string> trim_or_empty(const std::optional<std::string>& text) {
  auto trimmed = text ? trim(*text) : std::string_view();
  return trimmed.empty() ? std::nullopt : std::optional<std::string>(trimmed);
}

std::vector<std::string_view> comma_separated(std::string_view text) {
  std::vector<std::string_view> entries;
  for (auto part : std::views::split(text, ','))
    if (auto entry = trim(std::string_view(part)); !entry.empty()) entries.push_back(entry);
  return entries;
}

Result<uint64_t> try_str_to_num(std::string_view text) {
  auto number = parse_number<uint64_t>(text);
  if (!number) return fail("not a whole number from 0 to 18446744073709551615: " + quoted_text(text));
  return *number;
}
