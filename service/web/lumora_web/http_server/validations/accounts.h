#pragma once
#include <string_view>

#include "service/web/lumora_web/http_server/validations/invalid_input.h"

Result<void, InvalidInput> validate_username(std::string_view username);
// Whether nobody may have the name, in any letter case.
bool is_reserved_username(std::string_view username);
// As accounts keep what is typed: in lower case, without white space or invisible marks around it.
std::string clean_email_address(std::string_view typed);
Result<void, InvalidInput> validate_passwords(std::string_view password, std::string_view confirmation);
