#pragma once
// Reads fields of the older upload forms, whose clients send a placeholder if they have no value.
#include "lib/http_server/http_server.h"

// Returns the file, or nullopt if it is empty. Fails if it has fewer than 10 bytes or more than 10 GiB.
Result<std::optional<http::FormPart>> checked_multipart_file(http::FormPart part);

// Returns nullopt for "", "undefined" and "none" (case-sensitive).
Result<std::optional<std::string>> read_multipart_field_as_text(const http::FormPart& part);
