#pragma once
// The keys with which fal signs its webhooks. It publishes them; they are fetched when needed and kept for a day, or
// until none of them fits.
#include "lib/caching/single_item_ttl_cache.h"
#include "lib/http/headers.h"
#include "lib/result/result.h"

class FalWebhookKeys {
 public:
  // Without the address of the key set no webhook counts as signed.
  explicit FalWebhookKeys(std::optional<std::string> key_set_url);

  // An error when it can't be told now, because the key set doesn't come.
  Result<bool> have_signed(const http::Headers& headers, std::string_view body) const;

 private:
  using Keys = std::vector<std::string>;
  Result<Keys> kept_keys() const;
  Result<Keys> fetch_keys() const;

  std::optional<std::string> key_set_url_;
  SingleItemTtlCache<Keys> cached_keys_;
  SingleItemTtlCache<bool> has_looked_for_new_keys_;
};
