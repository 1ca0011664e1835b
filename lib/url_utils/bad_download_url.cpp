#include "lib/url_utils/bad_download_url.h"

#include "lib/text/text.h"

static constexpr std::string_view sites_without_models[] = {"youtube.com", "youtu.be", "tiktok.com", "facebook.com",
                                                            "instagram.com"};

Result<bool, UrlError> is_bad_tts_model_download_url(std::string_view url) {
  if (trim(url).empty() || url.find_first_of("\"'\\") != url.npos) return true;
  auto host = TRY(Url::parse(url)).host;
  return std::ranges::any_of(sites_without_models, [&](auto site) { return host.contains(site); });
}
