#include "lib/url_utils/bad_download_url.h"

#include "lib/text/text.h"

static constexpr std::string_view sites_without_models[] = {"youtube.com", "youtu.be", "tiktok.com", "facebook.com",
                                                            "instagram.com"};

// The worker that downloads a model puts its URL into a command line, in quotes.
static bool is_unsafe_in_command_line(std::string_view url) {
  auto is_control = [](unsigned char c) { return c < 0x20 || c == 0x7f; };
  return url.find_first_of("\"'\\`") != url.npos || url.contains("$(") || std::ranges::any_of(url, is_control);
}

Result<bool, UrlError> is_bad_tts_model_download_url(std::string_view url) {
  if (trim(url).empty() || is_unsafe_in_command_line(url)) return true;
  auto parts = TRY(Url::parse(url));
  if (parts.scheme != "http" && parts.scheme != "https") return true;
  return std::ranges::any_of(sites_without_models, [&](auto site) { return parts.host.contains(site); });
}
