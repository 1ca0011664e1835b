/*
 * Verifies a Google ID token and hands out its claims only after all checks have passed. The
 * header is decoded first because it names the key; then the token is split, its type and
 * algorithm are checked, and the signature is verified over the raw text before the payload is
 * parsed. The times, issuer and audience come last. A separate function decides from the claims
 * whether the email address is confirmed.
 */
#include "api_clients/google_sign_in/google_sign_in.h"

#include <openssl/evp.h>

#include "lib/encoding/base64.h"
#include "lib/text/text.h"
#include "lib/time/time.h"

using enum GoogleSignInError::Kind;

namespace {

// A missing field isn't a parse error: without kid a key is picked by default, without typ the
// token counts as a JWT, and without alg it is refused.
struct JwtHeader {
  std::optional<std::string> kid, typ, alg;
};

// header.payload.signature
struct TokenParts {
  std::string_view header, payload, signature, signed_text;
};

}  // namespace

// A kind without detail prints as its bare name, such as JwtNoKeyId.
std::string GoogleSignInError::display() const {
  std::string name(to_str(kind));
  if (kind == JwtKeyMissing) return fmt::format("{} {{ requested_key: {} }}", name, quoted_text(detail));
  return detail.empty() ? name : fmt::format("{}({})", name, quoted_text(detail));
}

static std::unexpected<GoogleSignInError> refuse(std::string why) {
  return fail(GoogleSignInError{JwtVerifyFailed, std::move(why)});
}

// Decodes Base64url. Accepts only the canonical encoding without padding, so that a token can't be written in several
// ways.
static std::optional<std::string> decode(std::string_view part) {
  auto bytes = base64url_decode(part);
  // For example, "AA" and "AB" both stand for one zero byte, since they differ only in unused
  // bits. Encoding that byte gives "AA", so "AB" is refused.
  return bytes && base64url_encode(*bytes) == part ? bytes : std::nullopt;
}

static Result<JwtHeader, GoogleSignInError> decode_jwt_header(std::string_view token) {
  // Without a dot, find returns npos and the whole token is taken as the header. An empty token
  // thus fails at the JSON, not here.
  auto json = decode(token.substr(0, token.find('.')));
  if (!json) return fail(GoogleSignInError{JwtHeaderBase64DecodeFailed});
  auto header = json::read<JwtHeader>(*json);
  if (!header) return fail(GoogleSignInError{JwtHeaderJsonParseFailed, header.error().display()});
  return *std::move(header);
}

static Result<std::shared_ptr<EVP_PKEY>, GoogleSignInError> choose_key(const GoogleSigningKeys& keys,
                                                                       const std::optional<std::string>& key_id) {
  if (!key_id && keys.empty()) return fail(GoogleSignInError{JwtNoKeyId});
  // Without a key id this takes the first key in the order of the ids. The map isn't empty in that
  // case, so the next line reads key_id only when it has a value.
  auto found = key_id ? keys.find(*key_id) : keys.begin();
  if (found == keys.end()) return fail(GoogleSignInError{JwtKeyMissing, *key_id});
  return found->second;
}

static Result<TokenParts, GoogleSignInError> split(std::string_view token, const GoogleTokenRules& rules) {
  if (token.size() > rules.longest_token) return refuse("the token is too long");
  if (std::ranges::count(token, '.') != 2) return refuse("the token does not consist of three parts");
  // With exactly two dots these differ. For "aa.bbb.c" they are 2 and 6, which gives the payload 3
  // characters from position 3, and "aa.bbb" as the signed text. The parts are views into the
  // token and must not outlive it.
  auto first = token.find('.'), second = token.rfind('.');
  if (first > rules.longest_header) return refuse("the header is too long");
  return TokenParts{token.substr(0, first), token.substr(first + 1, second - first - 1), token.substr(second + 1),
                    token.substr(0, second)};
}

// The type ignores case and may have a prefix, as in "at+jwt". The algorithm must match exactly,
// because has_signed always verifies with RSA and SHA-256, whatever the header says.
static Result<void, GoogleSignInError> check_form(const JwtHeader& header) {
  auto type = to_ascii_lower(header.typ.value_or("jwt"));
  if (type != "jwt" && !type.ends_with("+jwt")) return refuse("not a JWT");
  if (header.alg != "RS256") return refuse("not signed with RS256");
  return {};
}

static bool has_signed(EVP_PKEY* key, std::string_view text, std::string_view signature) {
  auto bytes = [](std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); };
  std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
  // OpenSSL returns 1 for success but may return a negative number for an error, which would count
  // as true without the comparison.
  return EVP_DigestVerifyInit(context.get(), nullptr, EVP_sha256(), nullptr, key) == 1 &&
         EVP_DigestVerify(context.get(), bytes(signature), signature.size(), bytes(text), text.size()) == 1;
}

static Result<void, GoogleSignInError> check_claims(const GoogleClaims& claims, const GoogleTokenRules& rules) {
  auto now = utc_now().time_since_epoch().count(), tolerance = rules.clock_tolerance.count();
  // An empty optional is less than any number, so a missing iat or nbf passes, whereas exp has to
  // be tested for presence first. With the default tolerance of 900 seconds, a token that expired
  // 890 seconds ago passes and one that expired 910 seconds ago doesn't.
  if (claims.iat > now + tolerance) return refuse("issued in the future");
  if (claims.nbf > now + tolerance) return refuse("not valid yet");
  if (claims.exp && *claims.exp < now - tolerance) return fail(GoogleSignInError{JwtExpired});
  if (claims.iss != rules.issuer && claims.iss != "https://" + rules.issuer)
    return fail(GoogleSignInError{JwtInvalidIssuer});
  // One matching name in the list is enough.
  if (rules.audience && (!claims.aud || !std::ranges::count(claims.aud->names, *rules.audience)))
    return fail(GoogleSignInError{JwtInvalidAudience});
  return {};
}

bool GoogleClaims::Audiences::read_json(json::Reader& reader) {
  // A single text becomes a list of one, so check_claims needs to handle only lists.
  return reader.peek() == '[' ? reader.value(names) : reader.value(names.emplace_back());
}

Result<GoogleClaims, GoogleSignInError> decode_and_verify_token_claims(const GoogleSigningKeys& keys,
                                                                       std::string_view token,
                                                                       const GoogleTokenRules& rules) {
  auto header = TRY(decode_jwt_header(token));
  auto key = TRY(choose_key(keys, header.kid));
  auto parts = TRY(split(token, rules));
  TRY(check_form(header));
  auto signature = decode(parts.signature);
  // Stands before the payload is decoded, so that altered claims are refused without being parsed.
  if (!signature || !has_signed(key.get(), parts.signed_text, *signature)) return refuse("bad signature");
  auto payload = decode(parts.payload);
  if (!payload) return refuse("the payload is not Base64");
  auto claims = json::read<GoogleClaims>(*payload);
  if (!claims) return refuse("the claims can't be parsed: " + claims.error().display());
  TRY(check_claims(*claims, rules));
  return *std::move(claims);
}

bool confirms_email_address(const GoogleClaims& claims) {
  if (!claims.email_verified.value_or(false)) return false;
  if (!claims.hd.value_or("").empty()) return true;
  auto address = to_ascii_lower(claims.email.value_or(""));
  return address.ends_with("@gmail.com") || address.ends_with("@googlemail.com");
}
