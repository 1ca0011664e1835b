/*
 * Decides whether a webhook was signed with one of fal's published keys. have_signed first checks
 * the form of the timestamp and signature, then the age, and only then tries the keys, first the
 * cached ones and then newer ones. fetch_keys is the loader that the key cache runs when it needs
 * the set. A failed download is passed on as an error, distinct from the answer false for a bad
 * signature.
 */
#include "api_clients/fal_client/webhook_keys.h"

#include "lib/encoding/base64.h"
#include "lib/hashing/hashing.h"
#include "lib/http_client/http_client.h"
#include "lib/json/json.h"
#include "lib/log/log.h"
#include "lib/signatures/ed25519.h"
#include "lib/text/hex.h"
#include "lib/text/text.h"
#include "lib/time/time.h"

static constexpr std::chrono::hours key_lifetime(24);
static constexpr std::chrono::seconds largest_clock_difference(300);

FalWebhookKeys::FalWebhookKeys(std::optional<std::string> key_set_url) {
  // The loader owns its copy of the address, since it runs long after the constructor has
  // returned.
  if (key_set_url) keys_.emplace([url = *std::move(key_set_url)] { return fetch_keys(url); }, key_lifetime);
}

namespace {
struct KeySet {
  struct Key {
    // Optional because a key set may also list keys of other kinds, such as RSA, which have no x.
    // fetch_keys skips those instead of failing.
    std::optional<std::string> x;
  };
  std::vector<Key> keys;
};
}  // namespace

Result<FalWebhookKeys::Keys> FalWebhookKeys::fetch_keys(const std::string& key_set_url) {
  auto answer =
      TRY(http::fetch({.url = key_set_url, .timeout = std::chrono::seconds(10), .exempt_from_rate_limit = true}));
  if (!answer.is_success())
    return fail(fmt::format("downloading fal's webhook keys failed with HTTP {}", answer.status));
  Keys keys;
  for (const auto& key : TRY(json::read<KeySet>(answer.body)).keys)
    if (auto bytes = key.x.and_then([](const auto& text) { return base64url_decode(text); })) keys.push_back(*bytes);
  // An empty set must not be cached, because every result would be rejected for a day.
  if (keys.empty()) return fail("fal's key set contains no usable webhook key");
  return keys;
}

Result<void> FalWebhookKeys::check_address() const {
  if (keys_) TRY(keys_->get());
  return {};
}

Result<bool> FalWebhookKeys::have_signed(const http::Headers& headers, std::string_view body) const {
  auto header = [&](std::string_view name) { return headers.get(name).value_or(""); };
  auto timestamp = header("X-Fal-Webhook-Timestamp");
  auto sent_at = try_str_to_num(timestamp);
  auto signature = from_hex(header("X-Fal-Webhook-Signature"));
  if (keys_ && signature && sent_at) {
    auto now = static_cast<uint64_t>(utc_now().time_since_epoch().count());
    // The numbers are unsigned, so subtracting the larger from the smaller would wrap around. This
    // form treats clocks that run ahead and behind alike: 300 seconds pass, 301 don't.
    auto difference = std::max(*sent_at, now) - std::min(*sent_at, now);
    if (difference > uint64_t(largest_clock_difference.count())) {
      log_warn("Rejected a webhook from fal: its timestamp differs from the server's clock by {} seconds", difference);
      return false;
    }
    // Must match the sender's text byte for byte, so it uses the timestamp as received and not the
    // parsed number. The body enters only through its hash.
    auto signed_text = fmt::format("{}\n{}\n{}\n{}", header("X-Fal-Webhook-Request-Id"),
                                   header("X-Fal-Webhook-User-Id"), timestamp, sha256_hash_bytes(body));
    auto fits = [&](const std::string& key) { return is_ed25519_signature(*signature, signed_text, key); };
    // The newer keys are asked for only if no cached key fits, which lets a newly published key
    // work before the cache expires. If either call fails, TRY returns the error instead of false.
    if (std::ranges::any_of(TRY(keys_->get()), fits) || std::ranges::any_of(TRY(keys_->get_newer()), fits)) return true;
  }
  log_warn("Rejected a webhook from fal: the signature is missing or invalid");
  return false;
}
