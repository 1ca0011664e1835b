#pragma once
// Each tells what is wrong with what a user typed, in words for that user, or nothing.
#include <optional>
#include <string_view>

using Fault = std::optional<std::string_view>;

Fault validate_email_address_format(std::string_view address);
Fault validate_user_provided_ip_address(std::string_view text);  // four numbers; their size doesn't matter
