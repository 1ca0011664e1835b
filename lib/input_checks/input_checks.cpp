/*
 * Cleans and checks what users type, with patterns that use Unicode classes. Cleaning returns a
 * changed copy, while the validators only judge the text and return the first fault they find.
 * Their messages are string literals, so a Fault stays valid without the input.
 */
#include "lib/input_checks/input_checks.h"

#include <re2/re2.h>

#include "lib/text/text.h"

std::string clean_email_address(std::string_view typed) {
  // A copied address may have invisible characters around it, such as marks for the text direction.
  static const RE2 around(R"(^[\pZ\p{Cc}\p{Cf}]+|[\pZ\p{Cc}\p{Cf}]+$)");
  std::string address(typed);
  // Replaces globally, because the two ends are separate matches.
  RE2::GlobalReplace(&address, around, "");
  return to_lower(address);
}

bool contains_control_characters(std::string_view text) {
  static const RE2 control_character(R"(\p{Cc})");
  return RE2::PartialMatch(re2::StringPiece(text.data(), text.size()), control_character);
}

Fault validate_email_address_format(std::string_view address) {
  // Trims only for the checks below; the caller's text keeps its white space.
  address = trim(address);
  if (address.empty()) return "email address cannot be empty";
  // Counts bytes, not characters: 255 pass, 256 don't.
  if (address.size() >= 256) return "email address is too long";
  if (std::ranges::count(address, '@') != 1) return "email address must contain exactly one @";
  size_t at = address.find('@');
  auto domain = address.substr(at + 1);
  if (at == 0) return "email address must have content before @";
  if (domain.empty()) return "email address must have a domain after @";
  if (!domain.contains('.')) return "email domain must contain a dot";
  if (domain.starts_with('.') || domain.ends_with('.')) return "email domain cannot start or end with a dot";
  if (contains_control_characters(address)) return "email address cannot contain control characters";
  return std::nullopt;
}

Fault validate_user_provided_ip_address(std::string_view text) {
  static const RE2 four_numbers(R"((\p{Nd}{1,3}\.){3}\p{Nd}{1,3})");
  if (!RE2::FullMatch(re2::StringPiece(text.data(), text.size()), four_numbers)) return "ip address is invalid";
  return std::nullopt;
}
