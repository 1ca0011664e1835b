#include "api_clients/zentile/zentile_router/input_media.h"

namespace zentile_router {

RouterResult<std::optional<std::string>> url_for_fal(const std::optional<MediaRef>& medium) {
  if (!medium) return std::nullopt;
  if (medium->token()) return fal_only_supports_urls();
  return *medium->url();
}

RouterResult<Urls> urls_for_fal(const std::optional<MediaListRef>& media) {
  if (count_of(media) == 0) return Urls{};
  TRY(require_list_of_urls(media));
  return *media->urls();
}

RouterResult<void> require_list_of_urls(const std::optional<MediaListRef>& media) {
  if (media && media->tokens()) return fal_only_supports_urls();
  return {};
}

RouterResult<std::optional<MediaFileToken>> token_for_zentile(const std::optional<MediaRef>& medium) {
  if (!medium) return std::nullopt;
  if (medium->url()) return zentile_only_supports_media_tokens();
  return *medium->token();
}

RouterResult<std::optional<std::vector<MediaFileToken>>> tokens_for_zentile(const std::optional<MediaListRef>& media) {
  if (!media) return std::nullopt;
  if (media->urls()) return zentile_only_supports_media_tokens();
  return *media->tokens();
}

std::vector<MediaRef> entries_of(const std::optional<MediaListRef>& media) {
  if (!media) return {};
  if (auto tokens = media->tokens()) return {tokens->begin(), tokens->end()};
  return {media->urls()->begin(), media->urls()->end()};
}

RouterResult<std::string> source_url(const MediaRef& medium, const MediaUrls& urls) {
  if (medium.url()) return *medium.url();
  auto found = urls.find(*medium.token());
  if (found == urls.end())
    return client_error(fmt::format("Media file token '{}' was not found in the provided URL map", *medium.token()));
  return found->second;
}

void use_url(std::optional<MediaRef>& medium, const MediaUrls& urls) {
  if (!medium) return;
  if (auto url = source_url(*medium, urls)) medium = *std::move(url);
}

void use_url(std::optional<MediaListRef>& media, const MediaUrls& urls) {
  Urls found;
  for (const auto& medium : entries_of(media))
    if (auto url = source_url(medium, urls)) found.push_back(*std::move(url));
  if (!found.empty()) media = std::move(found);
}

}  // namespace zentile_router
