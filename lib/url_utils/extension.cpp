#include "lib/url_utils/extension.h"

#include "lib/text/text.h"

std::optional<std::string> extract_extension_from_url(const Url& url) {
  auto file_name = std::string_view(url.path).substr(url.path.rfind('/') + 1);
  auto dot = file_name.rfind('.');
  if (dot == file_name.npos || dot == 0 || dot + 1 == file_name.size()) return std::nullopt;
  return to_ascii_lower(file_name.substr(dot + 1));
}

std::optional<std::string> extract_extension_from_url_str(std::string_view url) {
  auto parsed = Url::parse(url);
  return parsed ? extract_extension_from_url(*parsed) : std::nullopt;
}
