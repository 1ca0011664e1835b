#pragma once
#include <optional>
#include <string>
#include <string_view>

// As accounts keep an address, and find it: in lower case, without white space or invisible marks around it.
std::string clean_email_address(std::string_view typed);

// These tell what is wrong with what a user typed, in words for that user, or nothing.
using Fault = std::optional<std::string_view>;

Fault validate_email_address_format(std::string_view address);
Fault validate_user_provided_ip_address(std::string_view text);  // four numbers; their size doesn't matter
