#pragma once
#include <string>

#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// Describes what is wrong with a text that a user entered. TRY converts this into a 400 with the message.
struct InvalidInput {
  std::string message;
  operator CommonWebError() const { return CommonWebError::bad_input(message); }
};
