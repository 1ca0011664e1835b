#pragma once
// Reads forms whose fields are known beforehand. Other parts are skipped and count only towards the size of the whole
// body.
#include "lib/http_server/http_server.h"

namespace http {

struct FormField {
  std::string_view name;
  bool is_file = false;  // kept as a file, whether or not the part has a file name
  uint64_t largest = UINT64_MAX;
};
struct FormFields {
  std::vector<FormField> fields;  // if empty, all parts are read
  bool rejects_repeated_fields = false;
  bool skips_nameless = false;  // otherwise, a part without a name is an error
  FormLimits limits = {};
};
// Receives each part as soon as it is complete. If it returns an error, read_form() fails with that error.
using TakePart = std::function<Result<void, BodyError>(FormPart part)>;
Result<void, BodyError> read_form(Request& request, const FormFields& wanted, const TakePart& take);

// The error message for a body that is not a form.
inline constexpr std::string_view not_a_form = "ContentTypeIncompatible";

}  // namespace http
