#pragma once
// Checks the signatures of fal's webhooks with the public keys that fal publishes. The keys are cached for a day. They
// are fetched again earlier if none of them matches a signature.
#include "lib/caching/published_keys.h"
#include "lib/http/headers.h"
#include "lib/result/result.h"

class FalWebhookKeys {
 public:
  // If there is no address of a key set, no webhook counts as signed.
  explicit FalWebhookKeys(std::optional<std::string> key_set_url);

  // Returns whether one of fal's keys signed the webhook within the last five minutes, and logs the reason if not.
  // Fails if the key set can't be fetched.
  Result<bool> have_signed(const http::Headers& headers, std::string_view body) const;
  // Fetches the keys unless they are cached. Fails if that isn't possible, but not if there is no address of a key set.
  Result<void> check_address() const;

 private:
  using Keys = std::vector<std::string>;
  static Result<Keys> fetch_keys(const std::string& key_set_url);

  std::optional<PublishedKeys<Keys>> keys_;
};
