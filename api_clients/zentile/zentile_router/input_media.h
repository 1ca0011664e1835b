#pragma once
// The media of a builder in the form that a provider takes.
#include "api_clients/zentile/zentile_router/refusals.h"

namespace zentile_router {

using Urls = std::vector<std::string>;

// Tokens are refused. Without media there are no URLs, and an empty list of tokens is harmless.
RouterResult<std::optional<std::string>> url_for_fal(const std::optional<MediaRef>& medium);
RouterResult<Urls> urls_for_fal(const std::optional<MediaListRef>& media);
// For the models that refuse even an empty list of tokens.
RouterResult<void> require_list_of_urls(const std::optional<MediaListRef>& media);

// URLs are refused.
RouterResult<std::optional<MediaFileToken>> token_for_zentile(const std::optional<MediaRef>& medium);
RouterResult<std::optional<std::vector<MediaFileToken>>> tokens_for_zentile(const std::optional<MediaListRef>& media);

// One by one; none of an absent list.
std::vector<MediaRef> entries_of(const std::optional<MediaListRef>& media);
// From where a draft's medium is copied.
RouterResult<std::string> source_url(const MediaRef& medium, const MediaUrls& urls);

// A token without a URL stays, for the build to refuse; a list becomes the URLs that are known, if any is.
void use_url(std::optional<MediaRef>& medium, const MediaUrls& urls);
void use_url(std::optional<MediaListRef>& media, const MediaUrls& urls);
void resolve_media_tokens_to_urls(const MediaUrls& urls, auto&... media) { (use_url(media, urls), ...); }

// Clients send [] for none, which some models would refuse.
void drop_empty_lists(auto&... lists) { ((lists && lists->size() == 0 ? lists.reset() : void()), ...); }

}  // namespace zentile_router
