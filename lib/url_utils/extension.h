#pragma once
#include "lib/url_utils/url.h"

// "png" for https://example.com/a/Photo.PNG?x=1; none when the path's last part has no extension.
std::optional<std::string> extract_extension_from_url(const Url& url);
std::optional<std::string> extract_extension_from_url_str(std::string_view url);
