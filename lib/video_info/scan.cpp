/*
 * Pulls single values out of raw bytes by looking for a known key or byte pattern and reading what
 * stands next to it. The shared searches locate the first match, and small readers then take a
 * JSON value, a CBOR text, a text behind a one-byte length, or a run of wanted characters. Lengths
 * are compared with the bytes that remain before anything is cut out, and a value that fails a
 * check is reported as absent, not as an error. No state is kept between calls.
 */
#include "lib/video_info/scan.h"

#include <charconv>

#include "lib/encoding/base64.h"
#include "lib/text/hex.h"
#include "lib/text/utf8.h"

namespace video_info::scan {

static bool is_digit(char c) { return c >= '0' && c <= '9'; }
static bool is_hex_digit(char c) { return is_digit(c) || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F'); }
static bool is_printable(char c) { return c >= 0x20 && c <= 0x7e; }
static bool is_visible(char c) { return is_printable(c) && c != ' '; }

static std::optional<std::string> as_text(std::string_view bytes) {
  return is_utf8(bytes) ? std::optional<std::string>(bytes) : std::nullopt;
}

std::string_view leading(std::string_view bytes, bool (*is_wanted)(char)) {
  // One byte more than the limit is enough to tell a run that fits from one that is too long, and
  // it bounds the work: 65535 wanted bytes are returned, 65536 give an empty text.
  bytes = bytes.substr(0, longest_text + 1);
  size_t length = std::ranges::find_if_not(bytes, is_wanted) - bytes.begin();
  return bytes.substr(0, length > longest_text ? 0 : length);
}

size_t find(std::string_view bytes, std::string_view pattern, size_t from) {
  // The first test keeps the subtraction from wrapping. It also lets a caller pass the npos of a
  // failed search as `from` and get npos back.
  if (from > bytes.size() || bytes.size() - from < pattern.size()) return bytes.npos;
  const void* found = memmem(bytes.data() + from, bytes.size() - from, pattern.data(), pattern.size());
  return found ? static_cast<const char*>(found) - bytes.data() : bytes.npos;
}

static std::optional<std::string_view> bytes_after(std::string_view bytes, std::string_view key) {
  size_t at = find(bytes, key);
  if (at == bytes.npos) return std::nullopt;
  return bytes.substr(at + key.size());
}

std::optional<std::string> find_rfc3339(std::string_view bytes) {
  constexpr std::string_view shape = "0000-00-00T00:00:00Z";
  constexpr size_t letter = shape.find('T');
  for (size_t at = 0; at + shape.size() <= bytes.size(); ++at) {
    if (bytes[at + letter] != 'T' || bytes[at + shape.size() - 1] != 'Z') continue;
    auto text = bytes.substr(at, shape.size());
    // A 0 in the shape stands for any digit, other characters for themselves. Ranges are not
    // checked, so month 13 passes.
    if (std::ranges::equal(text, shape, [](char c, char wanted) { return wanted == '0' ? is_digit(c) : c == wanted; }))
      return std::string(text);
  }
  return std::nullopt;
}

std::optional<int64_t> json_int_field(std::string_view bytes, std::string_view name) {
  auto value = bytes_after(bytes, fmt::format("\"{}\":", name));
  int64_t number;
  // from_chars takes no leading space or plus sign and fails on overflow. It stops at the first
  // character that doesn't fit, so 12.5 gives 12.
  if (!value || std::from_chars(value->begin(), value->end(), number).ec != std::errc()) return std::nullopt;
  return number;
}

std::optional<std::string> json_str_field(std::string_view bytes, std::string_view name) {
  auto value = bytes_after(bytes, fmt::format("\"{}\":\"", name));
  // Without a closing quote, find gives npos, which is also above the limit, so one test covers
  // both cases.
  if (!value || value->find('"') > longest_text) return std::nullopt;
  return as_text(value->substr(0, value->find('"')));
}

std::optional<std::string> read_cbor_text(std::string_view bytes, size_t position) {
  if (position >= bytes.size()) return std::nullopt;
  // Bytes past the end read as 0, so a cut-off head can be decoded first and rejected below.
  auto byte = [&](size_t i) { return i < bytes.size() ? static_cast<uint8_t>(bytes[i]) : size_t(0); };
  size_t head = byte(position), start = position + 1, length;
  if (head >= 0x60 && head <= 0x77) length = head - 0x60;
  else if (head == 0x78) length = byte(position + 1), start += 1;
  else if (head == 0x79) length = byte(position + 1) << 8 | byte(position + 2), start += 2;
  else return std::nullopt;
  // The bytes 79 01 alone give length 256 and start 3, which is past their end. This test must
  // come first, or the subtraction would wrap.
  if (start > bytes.size() || length > bytes.size() - start) return std::nullopt;
  return as_text(bytes.substr(start, length));
}

std::optional<std::string> cbor_text_after(std::string_view bytes, std::string_view key) {
  auto value = bytes_after(bytes, key);
  return value ? read_cbor_text(*value, 0) : std::nullopt;
}

// Returns the text at this position. The byte before it contains its length.
static std::optional<std::string_view> counted_text(std::string_view bytes, size_t at) {
  if (at == 0 || at == bytes.npos) return std::nullopt;
  size_t length = static_cast<uint8_t>(bytes[at - 1]);
  if (length > bytes.size() - at) return std::nullopt;
  return bytes.substr(at, length);
}

std::optional<std::string> read_der_string(std::string_view bytes, std::string_view prefix) {
  constexpr size_t longest = 128;
  auto text = counted_text(bytes, find(bytes, prefix));
  // A length below that of the prefix means that the byte before the match doesn't count this
  // text.
  if (!text || text->size() > longest || text->size() < prefix.size()) return std::nullopt;
  return std::ranges::all_of(*text, is_printable) ? std::optional<std::string>(*text) : std::nullopt;
}

std::optional<std::string> find_cert_serial(std::string_view bytes) {
  constexpr size_t longest = 40;
  // Version 3, and the tag of the serial number that follows.
  constexpr std::string_view version_field("\xa0\x03\x02\x01\x02\x02", 6);
  size_t at = find(bytes, version_field);
  // The length byte must exist, because counted_text subtracts the position after it from the
  // size.
  if (at == bytes.npos || at + version_field.size() >= bytes.size()) return std::nullopt;
  auto serial = counted_text(bytes, at + version_field.size() + 1);
  if (!serial || serial->empty() || serial->size() > longest) return std::nullopt;
  return to_upper_hex(*serial);
}

std::optional<std::string> find_encoder_tag(std::string_view bytes) {
  constexpr size_t head = 12;  // "data", the type and the locale
  // If the outer item is absent, its npos becomes the start of the second search, which then fails
  // too.
  size_t data = find(bytes, "data", find(bytes, "\xa9too"));
  if (data == bytes.npos || data + head >= bytes.size()) return std::nullopt;
  auto tag = leading(bytes.substr(data + head), is_visible);
  return tag.empty() ? std::nullopt : std::optional<std::string>(tag);
}

std::optional<std::string> find_prefixed_uuid(std::string_view bytes, std::string_view prefix) {
  constexpr size_t uuid_length = 36;
  auto rest = bytes_after(bytes, prefix);
  if (!rest) return std::nullopt;
  // Only the characters are checked, not the layout, so a short "12-ab" is accepted as well.
  auto uuid = leading(rest->substr(0, uuid_length), [](char c) { return is_hex_digit(c) || c == '-'; });
  return uuid.empty() ? std::nullopt : std::optional<std::string>(std::string(prefix) + std::string(uuid));
}

std::optional<OrgIdentifier> find_org_identifier(std::string_view bytes) {
  // The order decides, not the position in the bytes: a valid Singapore number wins over an
  // earlier Chinese one.
  for (auto [prefix, country] : {std::pair("NTRSG-", "SG"), std::pair("NTRCN-", "CN")}) {
    auto text = counted_text(bytes, find(bytes, prefix));
    if (text && text->size() >= 6 && text->size() <= 40 && std::ranges::all_of(*text, is_visible))
      return OrgIdentifier{std::string(*text), country};
  }
  return std::nullopt;
}

std::optional<std::string> decode_base64url(std::string_view text) {
  std::string digits(text);
  std::erase(digits, '=');
  if (digits.size() % 4 == 1) digits += 'A';  // a single last digit is also a byte, whose low bits are zero
  return base64url_decode(digits);
}

}  // namespace video_info::scan
