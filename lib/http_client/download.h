#pragma once
// Downloads media files from URLs, with limits on time and size.
#include "lib/files/temporary_file.h"
#include "lib/http_client/http_client.h"

struct DownloadFileToBytesError {
  enum class Kind : uint8_t { HttpClientError, TooLarge, BadResponseError } kind;
  std::string message;    // the HTTP client's error, unless it is a BadResponseError
  int status_code = 0;    // only for a BadResponseError, like the members below
  std::string url, body;  // a long body is cut off
  std::string display() const;
};

// The origin of a URL. A caller's URL may lead anywhere, so only public addresses are allowed, unless the setting
// ALLOW_PRIVATE_DOWNLOADS is on.
enum class UrlFrom : uint8_t { Caller, OurselvesOrProvider };

Result<std::string, DownloadFileToBytesError> http_download_url_to_bytes(const std::string& url, UrlFrom from);
// Use this for files that may be large. Like an upload, the file counts towards the caller's address while it arrives.
Result<TemporaryFile, DownloadFileToBytesError> http_download_url_to_file(const std::string& url, UrlFrom from,
                                                                          uint64_t largest = 10ull << 30);
// Like http_download_url_to_file(), but writes to an existing empty file. After a failure, the file contains what has
// arrived until then.
Result<void, DownloadFileToBytesError> http_download_url_into(TemporaryFile& file, const std::string& url, UrlFrom from,
                                                              uint64_t largest);
