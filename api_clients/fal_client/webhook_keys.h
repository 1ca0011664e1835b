#pragma once
// The keys with which fal signs its webhooks. It publishes them; they are kept for a day, or until none of them fits.
#include "lib/caching/published_keys.h"
#include "lib/http/headers.h"
#include "lib/result/result.h"

class FalWebhookKeys {
 public:
  // Without the address of the key set no webhook counts as signed.
  explicit FalWebhookKeys(std::optional<std::string> key_set_url);

  // Returns whether one of fal's keys signed the webhook within the last five minutes, and logs the reason if not.
  // Fails if the key set can't be fetched.
  Result<bool> have_signed(const http::Headers& headers, std::string_view body) const;

 private:
  using Keys = std::vector<std::string>;
  static Result<Keys> fetch_keys(const std::string& key_set_url);

  std::optional<PublishedKeys<Keys>> keys_;
};
