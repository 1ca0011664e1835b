#pragma once
#include "lib/url_utils/url.h"

// Whether a voice model can't be at the address: blank texts, texts with quotes or backslashes, and pages of video and
// social sites, which people paste in place of a file's address.
Result<bool, UrlError> is_bad_tts_model_download_url(std::string_view url);
