/*
 * Tests how key sets are read and downloaded, how tokens are verified and which email addresses
 * count as confirmed. Two signers supply keys and tokens; the fixture knows only the key of the
 * first, so the second plays a stranger. The helpers reduce each result to one text, either the
 * ids or subject on success or the displayed error, which lets tables of cases cover both
 * outcomes.
 */
#include "api_clients/google_sign_in/google_sign_in.h"

#include <gmock/gmock.h>

#include <regex>

#include "lib/time/time.h"
#include "tests/testing/stand_in.h"
#include "tests/testing/token_signer.h"

namespace {

using testing::StartsWith;

// The ids appear in the expected texts below, so they can't be changed here alone.
const TokenSigner google("key_1"), other("key_2");

// Returns the ids of the signing keys, or the error.
std::string keys_of(std::string_view key_set) {
  // The map is sorted by id, so the result doesn't depend on the order of the keys in the set.
  // Each id is followed by a space, the last one too.
  auto keys = jwk_to_public_key(key_set);
  if (!keys) return keys.error().display();
  std::string ids;
  for (const auto& [id, key] : *keys) ids += id + " ";
  return ids;
}

std::string set_of(const std::vector<std::string>& keys) {
  // The extra member "more" shows that unknown members of the set are ignored.
  return fmt::format(R"({{"keys":[{}],"more":1}})", fmt::join(keys, ","));
}

TEST(GoogleSignIn, ReadsOnlySigningKeysFromTheKeySet) {
  auto key = google.json_web_key();
  // Edits the first match in the JSON of key_1. A pattern that matches nothing would return the
  // key unchanged, so the patterns depend on how the signer writes its JSON.
  auto changed = [&](const std::string& pattern, const std::string& by) {
    return std::regex_replace(key, std::regex(pattern), by, std::regex_constants::format_first_only);
  };
  auto for_encryption = changed("\"sig\"", "\"enc\""), of_another_kind = changed("RS256", "ES256");
  EXPECT_EQ(keys_of(set_of({key, for_encryption, other.json_web_key()})), "key_1 key_2 ");
  // Shows that both unsuitable keys are skipped. The set above can't show it, because its
  // encryption key has the id and numbers of key_1 and would just replace an equal entry.
  EXPECT_EQ(keys_of(set_of({for_encryption, of_another_kind})), "JwkNoKeysFound");
  EXPECT_THAT(keys_of(set_of({key, changed(",\"use\":\"sig\"", "")})), StartsWith("JwkJsonParseFailed("));
  // "+" belongs to ordinary Base64; Base64url has "-" in its place.
  EXPECT_EQ(keys_of(set_of({key, changed("\"e\":\"\\w+\"", "\"e\":\"A+AB\"")})), "JwkBase64DecodeFailed(\"A+AB\")");
  // As a modulus, "AQAB" is 65537, a number of 17 bits instead of the required 2048.
  EXPECT_THAT(keys_of(set_of({changed("\"n\":\"[^\"]+\"", "\"n\":\"AQAB\"")})),
              StartsWith("JwkRsaKeyConstructionFailed("));
}

TEST(GoogleSignIn, DownloadsTheKeySet) {
  StandIn host;
  host.answer("GET", "/certs", {.body = google.key_set()});
  EXPECT_EQ(download_certs(host.url() + "/certs")->size(), 1);
  EXPECT_EQ(download_certs(host.url() + "/none").error().display(), "CertDownloadBadStatus(\"404\")");
  // Nothing is expected to listen on port 1, so the connection itself fails and there is no status
  // to report.
  EXPECT_THAT(download_certs("http://127.0.0.1:1/").error().display(), StartsWith("CertDownloadHttpError("));
}

TEST(GoogleSignIn, ConfirmsOnlyAddressesThatGoogleHosts) {
  // The refused cases are near misses: an empty hd, domains that merely contain "gmail.com", and
  // an email_verified that is false or missing even though hd is set.
  const std::pair<std::string_view, bool> cases[] = {
      {R"({"email":"ann@gmail.com","email_verified":true})", true},
      {R"({"email":"Ann@GoogleMail.com","email_verified":true})", true},
      {R"({"email":"ann@example.com","email_verified":true,"hd":"example.org"})", true},
      {R"({"email":"ann@example.com","email_verified":true})", false},
      {R"({"email":"ann@example.com","email_verified":true,"hd":""})", false},
      {R"({"email":"ann@notgmail.com","email_verified":true})", false},
      {R"({"email":"ann@gmail.com.example.com","email_verified":true})", false},
      {R"({"email":"ann@gmail.com","email_verified":false,"hd":"example.com"})", false},
      {R"({"email":"ann@gmail.com","hd":"example.com"})", false},
  };
  for (const auto& [claims, is_confirmed] : cases)
    EXPECT_EQ(confirms_email_address(json::read<GoogleClaims>(claims).value()), is_confirmed) << claims;
}

// Holds a key set with only key_1 and expects the audience "us". Tests may change the keys, since
// each test gets a new fixture.
class GoogleTokenTest : public testing::Test {
 protected:
  // Returns the subject of the token, or the error.
  std::string verify(std::string_view token) {
    auto claims = decode_and_verify_token_claims(keys, token, {.audience = "us"});
    return claims ? claims->sub.value_or("nobody") : claims.error().display();
  }
  // Returns the claims of a token for ann, with `more` added as JSON.
  std::string claims(std::string_view more = R"("iss":"accounts.google.com","aud":"us")") {
    // An argument replaces the default issuer and audience, so a case that needs them must repeat
    // them. The member "unknown" puts a claim that GoogleClaims lacks into every token.
    return fmt::format(R"({{"sub":"ann","email":"a@b.c","unknown":[1],{}}})", more);
  }
  std::string at(std::string_view name, int seconds_from_now) {
    return claims(fmt::format(R"("iss":"accounts.google.com","aud":"us","{}":{})", name,
                              utc_now().time_since_epoch().count() + seconds_from_now));
  }
  GoogleSigningKeys keys = jwk_to_public_key(google.key_set()).value();
};

TEST_F(GoogleTokenTest, ChecksTheClaims) {
  // The times lie ten seconds on either side of the tolerance of 900 seconds, so the outcomes hold
  // as long as the test takes less than that. The issuer with a slash at its end shows that the
  // comparison is exact.
  const std::pair<std::string, std::string_view> cases[] = {
      {claims(), "ann"},
      {claims(R"("iss":"https://accounts.google.com","aud":["them","us"])"), "ann"},
      {claims(R"("iss":"https://accounts.google.com/","aud":"us")"), "JwtInvalidIssuer"},
      {claims(R"("aud":"us")"), "JwtInvalidIssuer"},
      {claims(R"("iss":"accounts.google.com","aud":["them"])"), "JwtInvalidAudience"},
      {claims(R"("iss":"accounts.google.com")"), "JwtInvalidAudience"},
      {at("exp", -890), "ann"},
      {at("exp", -910), "JwtExpired"},
      {at("nbf", 890), "ann"},
      {at("nbf", 910), "JwtVerifyFailed(\"not valid yet\")"},
      {at("iat", 910), "JwtVerifyFailed(\"issued in the future\")"},
  };
  for (const auto& [claims, outcome] : cases) EXPECT_EQ(verify(google.sign(claims)), outcome) << claims;
  // A text instead of a boolean makes the claims unreadable. These claims have no issuer either,
  // so if the text were accepted, the outcome would be JwtInvalidIssuer.
  EXPECT_THAT(verify(google.sign(claims(R"("email_verified":"true")"))), StartsWith("JwtVerifyFailed("));
}

TEST_F(GoogleTokenTest, ChecksTheSignature) {
  auto token = google.sign(claims());
  auto second_part = token.find('.') + 1;
  auto forged = token;
  // Changes one bit within the payload. Whether the result is still valid Base64url doesn't
  // matter, because the signature is checked first.
  forged[second_part + 10] ^= 1;
  // The second signer fails in two ways: under its own id the key is missing, and under the id
  // key_1 the signature doesn't fit. The token cut before its first dot still has a readable
  // header with a known key, so it gets as far as the count of the parts.
  const std::pair<std::string, std::string_view> cases[] = {
      {forged, "JwtVerifyFailed(\"bad signature\")"},
      {other.sign(claims()), "JwtKeyMissing { requested_key: \"key_2\" }"},
      {other.sign(claims(), R"({"alg":"RS256","kid":"key_1"})"), "JwtVerifyFailed(\"bad signature\")"},
      {google.sign(claims(), R"({"alg":"RS256"})"), "ann"},
      {google.sign(claims(), R"({"alg":"none","kid":"key_1"})"), "JwtVerifyFailed(\"not signed with RS256\")"},
      {google.sign(claims(), R"({"alg":"RS256","typ":"at+jwt"})"), "ann"},
      {google.sign(claims(), R"({"alg":"RS256","typ":"text"})"), "JwtVerifyFailed(\"not a JWT\")"},
      {token + "=", "JwtVerifyFailed(\"bad signature\")"},
      {token.substr(0, second_part - 1), "JwtVerifyFailed(\"the token does not consist of three parts\")"},
      {"=" + token, "JwtHeaderBase64DecodeFailed"},
      {"", "JwtHeaderJsonParseFailed"},
  };
  // Compares only the beginning, because the parser adds its own words to
  // JwtHeaderJsonParseFailed.
  for (const auto& [token, outcome] : cases) EXPECT_THAT(verify(token), StartsWith(outcome)) << token;
  // Comes last because verify reads this map. Without keys, a token that names none has no default
  // to fall back on.
  keys.clear();
  EXPECT_EQ(verify(google.sign(claims(), R"({"alg":"RS256"})")), "JwtNoKeyId");
}

}  // namespace
