#pragma once
#include "lib/http/headers.h"
#include "lib/reflect/type.h"
#include "lib/s3/s3.h"

namespace s3 {

// The headers that make a request valid for some minutes. The hash is that of the body, in hexadecimal.
http::Headers signed_headers(const Bucket& bucket, std::string_view method, std::string_view url,
                             std::string_view body_hash, DateTime now);

}  // namespace s3
