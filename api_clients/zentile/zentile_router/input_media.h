#pragma once
// Functions that convert the input media of a builder into the form that a provider accepts.
#include "api_clients/zentile/zentile_router/refusals.h"

namespace zentile_router {

using Urls = std::vector<std::string>;

// These two fail if the media are tokens. If there are no media, they return no URLs, and an empty list of tokens is
// accepted.
RouterResult<std::optional<std::string>> url_for_fal(const std::optional<MediaRef>& medium);
RouterResult<Urls> urls_for_fal(const std::optional<MediaListRef>& media);
// Fails for any list of tokens, even an empty one, because some models reject that as well.
RouterResult<void> require_list_of_urls(const std::optional<MediaListRef>& media);

// These two fail if the media are URLs.
RouterResult<std::optional<MediaFileToken>> token_for_zentile(const std::optional<MediaRef>& medium);
RouterResult<std::optional<std::vector<MediaFileToken>>> tokens_for_zentile(const std::optional<MediaListRef>& media);

// Returns the media of the list, or none if there is no list.
std::vector<MediaRef> entries_of(const std::optional<MediaListRef>& media);
// Returns the URL from which a draft's medium can be copied.
RouterResult<std::string> source_url(const MediaRef& medium, const MediaUrls& urls);

// These replace tokens with their URLs. A token without a URL is kept, so that build2() rejects it. In a list, tokens
// without a URL are dropped if the URL of another one is known.
void use_url(std::optional<MediaRef>& medium, const MediaUrls& urls);
void use_url(std::optional<MediaListRef>& media, const MediaUrls& urls);
void resolve_media_tokens_to_urls(const MediaUrls& urls, auto&... media) { (use_url(media, urls), ...); }

// Resets empty lists. Clients send [] if they have no media, but some models would reject an empty list.
void drop_empty_lists(auto&... lists) { ((lists && lists->size() == 0 ? lists.reset() : void()), ...); }

}  // namespace zentile_router
