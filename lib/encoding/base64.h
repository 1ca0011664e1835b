#pragma once
#include <optional>
#include <string>
#include <string_view>

// The URL-safe alphabet (RFC 4648, section 5), written without padding.
std::string base64url_encode(std::string_view bytes);
std::string base64_encode(std::string_view bytes);  // the standard alphabet, with padding
// Padding may be there or not, and left-over bits may be set; any other character gives none.
std::optional<std::string> base64url_decode(std::string_view text);
// The standard alphabet, with its padding.
std::optional<std::string> base64_decode(std::string_view text);
