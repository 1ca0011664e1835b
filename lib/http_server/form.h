#pragma once
// Forms whose fields are known beforehand: other parts are skipped and count for nothing.
#include "lib/http_server/http_server.h"

namespace http {

struct FormField {
  std::string_view name;
  bool is_file = false;  // with a file name or without
  uint64_t largest = UINT64_MAX;
};
struct FormFields {
  std::vector<FormField> fields;
  bool each_once = false;  // a field that comes again is an error
  FormLimits limits = {};
};
Result<std::vector<FormPart>, BodyError> read_form(Request& request, const FormFields& wanted);

// The message about a body that is something else.
inline constexpr std::string_view no_form = "ContentTypeIncompatible";

}  // namespace http
