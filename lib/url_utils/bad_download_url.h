#pragma once
#include "lib/url_utils/url.h"

// Returns true if a voice model must not be downloaded from this URL: if it is blank, could break out of a command
// line, or has another scheme than http and https. Pages of video and social sites are rejected, too, because users
// often paste them instead of the URL of a file.
Result<bool, UrlError> is_bad_tts_model_download_url(std::string_view url);
