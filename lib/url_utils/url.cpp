#include "lib/url_utils/url.h"

#include "lib/text/text.h"
#include "lib/url_utils/encode_url.h"

static std::string part_of(CURLU* url, CURLUPart which) {
  char* text = nullptr;
  if (curl_url_get(url, which, &text, 0) != CURLUE_OK) return {};
  std::string part(text);
  curl_free(text);
  return part;
}

static Result<Url, UrlError> parse_url(std::string_view text, unsigned flags) {
  if (text.find('\0') != text.npos) return fail(UrlError{"the URL contains a NUL character"});
  std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> url(curl_url(), curl_url_cleanup);
  auto code =
      curl_url_set(url.get(), CURLUPART_URL, std::string(text).c_str(), flags | CURLU_NON_SUPPORT_SCHEME | encode_url);
  if (code != CURLUE_OK) return fail(UrlError{curl_url_strerror(code)});
  Url parts{.scheme = to_ascii_lower(part_of(url.get(), CURLUPART_SCHEME)),
            .host = to_ascii_lower(part_of(url.get(), CURLUPART_HOST)),
            .path = part_of(url.get(), CURLUPART_PATH),
            .query = part_of(url.get(), CURLUPART_QUERY),
            .text = part_of(url.get(), CURLUPART_URL)};
  if (auto port = part_of(url.get(), CURLUPART_PORT); !port.empty()) parts.port = std::move(port);
  return parts;
}

Result<Url, UrlError> Url::parse(std::string_view text) { return parse_url(text, 0); }
Result<Url, UrlError> Url::parse_without_scheme(std::string_view text) { return parse_url(text, CURLU_GUESS_SCHEME); }
