#pragma once
#include <optional>
#include <string>
#include <string_view>

// Uses the URL-safe alphabet (RFC 4648, section 5), without padding.
std::string base64url_encode(std::string_view bytes);
std::string base64_encode(std::string_view bytes);  // the standard alphabet, with padding
// Accepts the URL-safe alphabet with or without padding, and ignores unused bits at the end. Returns nullopt if the
// text is invalid.
std::optional<std::string> base64url_decode(std::string_view text);
// Accepts only the standard alphabet, with padding. Returns nullopt if the text is invalid.
std::optional<std::string> base64_decode(std::string_view text);
