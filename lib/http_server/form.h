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
  bool rejects_repeated_fields = false;  // a field that comes again is an error
  bool skips_nameless = false;           // otherwise a part without a name is an error
  FormLimits limits = {};
};
// Each part is handed over as soon as it has ended, and an error about it ends the reading.
using TakePart = std::function<Result<void, BodyError>(FormPart part)>;
Result<void, BodyError> read_form(Request& request, const FormFields& wanted, const TakePart& take);

// The message about a body that is something else.
inline constexpr std::string_view not_a_form = "ContentTypeIncompatible";

}  // namespace http
