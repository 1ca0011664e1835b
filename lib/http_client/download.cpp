#include "lib/http_client/download.h"

#include "lib/log/log.h"
#include "lib/reflect/words.h"
#include "lib/text/text.h"

using Kind = DownloadFileToBytesError::Kind;

static constexpr std::chrono::minutes download_timeout(10);
static constexpr uint64_t largest_in_memory = 1ull << 30;
static constexpr size_t largest_error_body = 2 << 10;

// Returns the bytes as printable characters, with escape sequences for all others.
static std::string quoted_bytes(std::string_view bytes) {
  std::string text = "b\"";
  for (char c : bytes) {
    if (c == '"' || c == '\\') text += '\\', text += c;
    else if (c == '\n') text += "\\n";
    else if (c == '\r') text += "\\r";
    else if (c == '\t') text += "\\t";
    else if (c >= 0x20 && c <= 0x7e) text += c;
    else text += fmt::format("\\x{:02x}", static_cast<uint8_t>(c));
  }
  return text + '"';
}

std::string DownloadFileToBytesError::display() const {
  if (kind != Kind::BadResponseError) return "HTTP client error: " + message;
  return fmt::format("Bad response (status={}) fetching {} : {}", status_code, url, quoted_bytes(body));
}

static bool is_web_page(const http::ClientResponse& answer) {
  return to_ascii_lower(answer.headers.get("Content-Type").value_or("")).starts_with("text/html");
}

static Result<http::ClientResponse, DownloadFileToBytesError> download(const std::string& url, UrlFrom from,
                                                                       uint64_t largest,
                                                                       TemporaryFile* into = nullptr) {
  http::ClientRequest request{.url = url,
                              .headers = {{"Accept", "*/*"}},
                              .timeout = download_timeout,
                              .redirects = 10,
                              .largest_body = largest,
                              .largest_error_body = largest_error_body,
                              .public_addresses_only = from == UrlFrom::Caller};
  if (into) {
    request.into_file = into->path();
    request.has_room_for = [=](uint64_t size) {
      into->report_size(size);
      return into->leaves_room_for_others();
    };
  }
  auto answer = http::fetch(request);
  if (!answer) {
    bool is_too_large = answer.error().kind == http::ClientError::Kind::TooLarge;
    return fail(DownloadFileToBytesError{.kind = is_too_large ? Kind::TooLarge : Kind::HttpClientError,
                                         .message = answer.error().message});
  }
  if (answer->is_success()) {
    // During maintenance, or if a link has expired, some file hosts send a web page with the status 200.
    if (from == UrlFrom::Caller || !is_web_page(*answer)) return *std::move(answer);
    answer->body = "a web page";
  }
  log_warn("Error downloading URL (status={}): {}", answer->status, quoted_text(url));
  return fail(DownloadFileToBytesError{
      .kind = Kind::BadResponseError, .status_code = answer->status, .url = url, .body = std::move(answer->body)});
}

Result<std::string, DownloadFileToBytesError> http_download_url_to_bytes(const std::string& url, UrlFrom from) {
  return TRY(download(url, from, largest_in_memory)).body;
}

Result<TemporaryFile, DownloadFileToBytesError> http_download_url_to_file(const std::string& url, UrlFrom from,
                                                                          uint64_t largest) {
  auto file = TemporaryFile::create();
  if (!file) return fail(DownloadFileToBytesError{.kind = Kind::HttpClientError, .message = file.error().display()});
  TRY(http_download_url_into(*file, url, from, largest));
  return *std::move(file);
}

Result<void, DownloadFileToBytesError> http_download_url_into(TemporaryFile& file, const std::string& url, UrlFrom from,
                                                              uint64_t largest) {
  TRY(download(url, from, largest, &file));
  return {};
}
