#pragma once
#include <optional>
#include <string>
#include <string_view>

// Returns the address in the form in which accounts are stored and found: in lower case, without white space or
// invisible characters around it.
std::string clean_email_address(std::string_view typed);

// Returns whether the text contains control characters. Terminals obey them, so an address with them could hide other
// text from operators. Reject such an address before it is stored, but not when it is looked up, because older accounts
// may have one.
bool contains_control_characters(std::string_view text);

// A message that tells users what is wrong with their input. Absent if the input is valid.
using Fault = std::optional<std::string_view>;

Fault validate_email_address_format(std::string_view address);
Fault validate_user_provided_ip_address(std::string_view text);  // any four numbers of up to three digits
