#pragma once
#include "lib/url_utils/url.h"

// Whether a voice model isn't to be fetched from the address: blank texts, what could break out of a command line,
// other schemes than http and https, and pages of video and social sites, which people paste in place of a file's
// address.
Result<bool, UrlError> is_bad_tts_model_download_url(std::string_view url);
