#pragma once
// Media that lie behind a URL, fetched once, within a time and a size limit.
#include "lib/files/temporary_file.h"
#include "lib/http_client/http_client.h"

struct DownloadFileToBytesError {
  enum class Kind : uint8_t { HttpClientError, TooLarge, BadResponseError } kind;
  std::string message;    // of the HTTP client
  int status_code = 0;    // and the rest: of a bad response
  std::string url, body;  // of a long body only the beginning
  std::string display() const;
};

// What callers send may lead anywhere: only public addresses are fetched then, unless ALLOW_PRIVATE_DOWNLOADS is set.
enum class UrlFrom : uint8_t { Caller, OurselvesOrProvider };

Result<std::string, DownloadFileToBytesError> http_download_url_to_bytes(const std::string& url, UrlFrom from);
// For what may be large. It counts for the caller's address while it arrives, as an upload does.
Result<TemporaryFile, DownloadFileToBytesError> http_download_url_to_file(const std::string& url, UrlFrom from,
                                                                          uint64_t largest = 10ull << 30);
// The same with an empty file of yours, which keeps what has come before a failure.
Result<void, DownloadFileToBytesError> http_download_url_into(TemporaryFile& file, const std::string& url, UrlFrom from,
                                                              uint64_t largest);
