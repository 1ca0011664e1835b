#include "api_clients/fal_client/webhook_keys.h"

#include <gtest/gtest.h>

#include "lib/encoding/base64.h"
#include "lib/hashing/hashing.h"
#include "lib/signatures/ed25519.h"
#include "lib/text/hex.h"
#include "lib/time/time.h"
#include "tests/testing/eventually.h"
#include "tests/testing/stand_in.h"

static const Ed25519KeyPair fal, other_sender;

// Builds the same text that have_signed rebuilds, so both must change together. A negative age
// gives a timestamp in the future.
static http::Headers signed_by(const Ed25519KeyPair& sender, std::string_view body, std::chrono::seconds age) {
  auto timestamp = std::to_string((utc_now() - age).time_since_epoch().count());
  auto signature = sender.sign(fmt::format("request\nuser\n{}\n{}", timestamp, sha256_hash_bytes(body)));
  return {{"X-Fal-Webhook-Request-Id", "request"},
          {"X-Fal-Webhook-User-Id", "user"},
          {"X-Fal-Webhook-Timestamp", timestamp},
          {"X-Fal-Webhook-Signature", to_hex(signature)}};
}

TEST(FalWebhookKeys, AcceptOnlyRecentWebhooksFromFal) {
  StandIn publisher;
  auto key = base64url_encode(fal.public_key());
  // The RSA entry has no x, which shows that such a key is skipped and the usable one after it is
  // still found.
  publisher.answer("GET", "/keys", {.body = R"({"keys":[{"kty":"RSA","n":"AQAB"},{"kty":"OKP","x":")" + key + "\"}]}"});
  FalWebhookKeys keys(publisher.url() + "/keys");
  auto is_signed = [&](const http::Headers& headers, std::string_view body) {
    return keys.have_signed(headers, body).value();
  };
  using namespace std::chrono_literals;
  // The ages stay ten seconds away from the limit of 300 on either side, so a slow run doesn't
  // change the outcome.
  EXPECT_TRUE(is_signed(signed_by(fal, "body", 0s), "body"));
  EXPECT_TRUE(is_signed(signed_by(fal, "body", 290s), "body"));
  EXPECT_TRUE(is_signed(signed_by(fal, "body", -290s), "body"));
  EXPECT_FALSE(is_signed(signed_by(fal, "body", 310s), "body"));
  EXPECT_FALSE(is_signed(signed_by(fal, "body", -310s), "body"));
  EXPECT_FALSE(is_signed(signed_by(fal, "body", 0s), "another body"));
  EXPECT_FALSE(is_signed(signed_by(other_sender, "body", 0s), "body"));
  EXPECT_FALSE(is_signed({}, "body"));
  for (auto header : {"X-Fal-Webhook-Request-Id", "X-Fal-Webhook-User-Id", "X-Fal-Webhook-Timestamp"}) {
    // Signed one second in the past, so that the current time put in below differs from the signed
    // timestamp but is still recent. The rejection then comes from the signature and not from the
    // age.
    auto headers = signed_by(fal, "body", 1s);
    headers.set(header, header == std::string_view("X-Fal-Webhook-Timestamp")
                            ? std::to_string(utc_now().time_since_epoch().count())
                            : "other");
    EXPECT_FALSE(is_signed(headers, "body")) << header;
  }
  EXPECT_EQ(publisher.requests().size(), 2);  // cached, and fetched once more when none matched
}

TEST(FalWebhookKeys, AreFetchedAgainIfNoneMatches) {
  const Ed25519KeyPair next, one_after;
  StandIn publisher;
  auto publish = [&](const Ed25519KeyPair& key) {
    publisher.answer("GET", "/keys", {.body = R"({"keys":[{"x":")" + base64url_encode(key.public_key()) + "\"}]}"});
  };
  // Queues three answers, so each fetch would see a different key, as if fal had replaced its key
  // every time.
  for (const auto* key : {&fal, &next, &one_after}) publish(*key);
  FalWebhookKeys keys(publisher.url() + "/keys");
  auto is_signed_by = [&](const Ed25519KeyPair& sender) {
    return keys.have_signed(signed_by(sender, "body", std::chrono::seconds(0)), "body").value();
  };
  EXPECT_TRUE(is_signed_by(fal));
  // The cached set holds only the first key, so this passes only because the keys are fetched a
  // second time.
  EXPECT_TRUE(is_signed_by(next));
  EXPECT_FALSE(is_signed_by(one_after));  // the keys were already fetched again within the last minute
  EXPECT_EQ(publisher.requests().size(), 2);
}

TEST(FalWebhookKeys, AcceptNothingWithoutKeys) {
  auto headers = signed_by(fal, "body", std::chrono::seconds(0));
  // Without an address the answer is a plain false and not an error, hence the call to value().
  EXPECT_FALSE(FalWebhookKeys(std::nullopt).have_signed(headers, "body").value());
  StandIn publisher;
  // The first two answers, a server error and an empty key set, must both count as failed fetches
  // and not be cached. Only the third has a usable key.
  publisher.answer("GET", "/keys", {.status = 503});
  publisher.answer("GET", "/keys", {.body = R"({"keys":[]})"});
  publisher.answer("GET", "/keys", {.body = R"({"keys":[{"x":")" + base64url_encode(fal.public_key()) + "\"}]}"});
  FalWebhookKeys keys(publisher.url() + "/keys");
  EXPECT_FALSE(keys.have_signed(headers, "body"));  // unknown, because the keys can't be fetched
  // Retries until the third answer has been fetched. value_or(false) treats the errors before that
  // as not signed yet. The headers are reused, which works while their timestamp is less than five
  // minutes old.
  EXPECT_TRUE(eventually([&] { return keys.have_signed(headers, "body").value_or(false); }));
  EXPECT_EQ(publisher.requests().size(), 3);  // however often they were needed in the meantime
}
