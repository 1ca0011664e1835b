#pragma once
#include <curl/curl.h>

// The flags with which curl_url_set() encodes blanks and non-ASCII letters. Version 8 of curl rejects all blanks
// without CURLU_ALLOW_SPACE. In version 7, that flag would also let blanks pass that are not encoded.
#if CURL_AT_LEAST_VERSION(8, 0, 0)
constexpr unsigned encode_url = CURLU_URLENCODE | CURLU_ALLOW_SPACE;
#else
constexpr unsigned encode_url = CURLU_URLENCODE;
#endif
