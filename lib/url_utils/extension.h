#pragma once
#include "lib/url_utils/url.h"

// Returns "png" for https://example.com/a/Photo.PNG?x=1, and nullopt if the last part of the path has no extension.
std::optional<std::string> extract_extension_from_url(const Url& url);
std::optional<std::string> extract_extension_from_url_str(std::string_view url);
