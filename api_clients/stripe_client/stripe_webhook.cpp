#include "api_clients/stripe_client/stripe_webhook.h"

#include <openssl/crypto.h>

#include <charconv>

#include "lib/hashing/hashing.h"
#include "lib/text/hex.h"
#include "lib/text/text.h"

namespace stripe {

struct EventData {
  json::Raw object;
};
struct RawEvent {
  std::string id, type;
  UnixTime created;
  bool livemode;
  Defaulted<int64_t> pending_webhooks;
  EventData data;
};
struct ObjectKind {
  std::string object;
};

// Returns the values of the header's entries that begin with `start`. The header looks like
// "t=1700000000,v1=5257a8,v1=6ffbb5". While a secret is being replaced, it contains one signature per secret.
static std::vector<std::string_view> values_of(std::string_view header, std::string_view start) {
  std::vector<std::string_view> values;
  for (auto entry : comma_separated(header))
    if (entry.starts_with(start)) values.push_back(entry.substr(start.size()));
  return values;
}

static Result<void> check_signature(std::string_view body, std::string_view header, std::string_view secret,
                                    DateTime now) {
  if (secret.empty()) return fail("BadKey");
  auto times = values_of(header, "t=");
  if (times.empty()) return fail("BadSignature");
  UnixTime time = 0;
  auto [end, error] = std::from_chars(times[0].begin(), times[0].end(), time);
  if (error != std::errc() || end != times[0].end()) return fail("BadHeader");

  auto expected = hmac_sha256(secret, fmt::format("{}.{}", times[0], body));
  auto fits = [&](std::string_view digits) {
    auto given = from_hex(digits);
    return given && given->size() == expected.size() &&
           CRYPTO_memcmp(given->data(), expected.data(), expected.size()) == 0;
  };
  if (std::ranges::none_of(values_of(header, "v1="), fits)) return fail("BadSignature");

  constexpr std::chrono::seconds tolerance(300);
  auto signed_at = to_date_time(time);
  if (!signed_at || std::chrono::abs(now - *signed_at) > tolerance) return fail(fmt::format("BadTimestamp({})", time));
  return {};
}

Result<Event> construct_event(std::string_view body, std::string_view signature_header, std::string_view secret,
                              DateTime now) {
  TRY(check_signature(body, signature_header, secret, now));
  auto raw = json::read<RawEvent>(body);
  if (!raw) return fail(fmt::format("BadParse({})", raw.error().display()));
  auto created = to_date_time(raw->created);
  if (!created) return fail(fmt::format("BadParse(invalid creation time: {})", raw->created));
  Event event{.id = std::move(raw->id),
              .type = std::move(raw->type),
              .created = *created,
              .livemode = raw->livemode,
              .pending_webhooks = raw->pending_webhooks,
              .object = std::move(raw->data.object.text)};
  event.object_kind = TRY(event.read_object<ObjectKind>()).object;
  return event;
}

}  // namespace stripe
