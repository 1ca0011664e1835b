/*
 * Reads mailboxes from text and renders messages. Parsing is strict about the address, because
 * rendering writes it unencoded, while names and subjects become encoded words unless they are
 * plain, and the body becomes base64. Line breaks in those parts therefore can't begin a new
 * header.
 */
#include "lib/smtp/message.h"

#include <fmt/chrono.h>
#include <re2/re2.h>

#include "lib/encoding/base64.h"
#include "lib/random/random.h"
#include "lib/text/text.h"

namespace smtp {

// Quotes may add only blanks and dots. A provider that doesn't understand quotes could take other characters in them
// for the beginning of a second address.
static bool is_address(const std::string& text) {
  static const RE2 pattern([] {
    std::string_view atom = R"([-\pL\pM\pN!#$%&'*+/=?^_`{|}~]+)", label = R"([-\pL\pM\pN]+)";
    return fmt::format(R"(({0}(\.{0})*|"({0}|[ .])+")@{1}(\.{1})*)", atom, label);
  }());
  return RE2::FullMatch(text, pattern);
}

static std::string unquoted(std::string name) {
  // The size is checked because a single quote character would count as both the first and the
  // last.
  if (name.size() < 2 || !name.starts_with('"') || !name.ends_with('"')) return name;
  name = name.substr(1, name.size() - 2);
  RE2::GlobalReplace(&name, R"(\\(.))", R"(\1)");
  return name;
}

Result<Mailbox> Mailbox::parse(std::string_view text) {
  // Comes before trimming, so that a line break at either end is rejected too.
  if (text.find_first_of("\r\n") != text.npos) return fail("the email address contains a line break");
  text = trim(text);
  Mailbox mailbox{.address = std::string(text)};
  if (auto bracket = text.rfind('<'); bracket != text.npos && text.ends_with('>')) {
    mailbox.name = unquoted(std::string(trim(text.substr(0, bracket))));
    mailbox.address = text.substr(bracket + 1, text.size() - bracket - 2);
  }
  if (!is_address(mailbox.address)) return fail("not a valid email address");
  return mailbox;
}

// Returns plain words unchanged, and any other text as encoded words (RFC 2047), one per line.
static std::string header_text(std::string_view text) {
  auto is_plain = [](unsigned char c) { return c == ' ' || (c < 128 && std::isalnum(c)); };
  if (std::ranges::all_of(text, is_plain)) return std::string(text);
  std::vector<std::string> words;
  // 39 bytes become 52 base64 characters. With the 12 around them that makes 64, below the 75 that
  // an encoded word may have.
  for (std::string_view piece; !(piece = truncate_bytes(text, 39)).empty(); text.remove_prefix(piece.size()))
    words.push_back(fmt::format("=?utf-8?b?{}?=", base64_encode(piece)));
  // A line that begins with a blank continues the header, and readers drop the break between two
  // encoded words.
  return fmt::format("{}", fmt::join(words, "\r\n "));
}

static std::string header_text(const Mailbox& mailbox) {
  return mailbox.name.empty() ? mailbox.address : fmt::format("{} <{}>", header_text(mailbox.name), mailbox.address);
}

static std::string encoded_body(std::string text) {
  constexpr size_t line_length = 76;
  // Also matches existing "\r\n", so their "\r" isn't doubled.
  RE2::GlobalReplace(&text, "\r?\n", "\r\n");
  auto encoded = base64_encode(text);
  std::string lines;
  for (size_t at = 0; at < encoded.size(); at += line_length) lines.append(encoded, at, line_length).append("\r\n");
  return lines;
}

// The sender's address must contain an "@", or substr throws. The id ends with the part from there
// on, such as "@example.com". A parsed address has only one "@", since even its quoted form allows
// no other.
std::string Message::render() const {
  return fmt::format(
      "From: {}\r\n"
      "To: {}\r\n"
      "Subject: {}\r\n"
      "Date: {:%a, %d %b %Y %H:%M:%S} +0000\r\n"
      "Message-ID: <{}{}>\r\n"
      "MIME-Version: 1.0\r\n"
      "Content-Type: text/html; charset=utf-8\r\n"
      "Content-Transfer-Encoding: base64\r\n"
      "\r\n"
      "{}",
      header_text(from), header_text(to), header_text(subject), fmt::gmtime(std::time(nullptr)), generate_random_uuid(),
      from.address.substr(from.address.find('@')), encoded_body(html));
}

}  // namespace smtp
