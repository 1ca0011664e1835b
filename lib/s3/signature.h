#pragma once
#include "lib/http/headers.h"
#include "lib/reflect/type.h"
#include "lib/s3/s3.h"

namespace s3 {

// Returns the headers with which the store accepts a request for a few minutes. If the request also has a Content-Type,
// pass its value, because some stores require that it is signed. It must not contain two blanks in a row, because
// stores sign them as one. `body_hash` is the body's SHA-256 in hexadecimal.
http::Headers signed_headers(const Bucket& bucket, std::string_view method, std::string_view url,
                             std::optional<std::string_view> content_type, std::string_view body_hash, DateTime now);

}  // namespace s3
