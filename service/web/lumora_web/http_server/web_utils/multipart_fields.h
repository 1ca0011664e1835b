#pragma once
// Fields of the older upload forms, whose clients send something in place of nothing.
#include "lib/http_server/http_server.h"

// The file as it came, or none for an empty one. Fewer than 10 bytes are no file, and more than 10 GiB too much of one.
Result<std::optional<http::FormPart>> checked_multipart_file(http::FormPart part);

// None for "", "undefined" and "none", in just these letters.
Result<std::optional<std::string>> read_multipart_field_as_text(const http::FormPart& part);
