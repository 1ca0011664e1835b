#pragma once
#include <string_view>

#include "service/web/lumora_web/http_server/validations/invalid_input.h"

Result<void, InvalidInput> validate_username(std::string_view username);
// Returns whether the name is reserved, ignoring case.
bool is_reserved_username(std::string_view username);
Result<void, InvalidInput> validate_passwords(std::string_view password, std::string_view confirmation);
