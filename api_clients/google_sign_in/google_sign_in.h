#pragma once
// Checks the ID tokens that browsers get from Google's sign-in button:
//
//   auto keys = TRY(download_certs(url));
//   auto claims = TRY(decode_and_verify_token_claims(keys, token, {.audience = our_client_id}));
#include <map>
#include <memory>
#include <vector>

#include "lib/json/json.h"

struct evp_pkey_st;  // OpenSSL's key

struct GoogleSignInError {
  enum class Kind : uint8_t {
    CertDownloadHttpError,
    CertDownloadBadStatus,
    JwkJsonParseFailed,
    JwkBase64DecodeFailed,
    JwkRsaKeyConstructionFailed,
    JwkNoKeysFound,
    JwtMalformed,
    JwtHeaderBase64DecodeFailed,
    JwtHeaderJsonParseFailed,
    JwtNoKeyId,
    JwtKeyMissing,  // often because Google's key is newer than our copy of the keys
    JwtExpired,
    JwtInvalidAudience,
    JwtInvalidIssuer,
    JwtVerifyFailed,
    AudienceMissing,
  };
  friend constexpr auto words_of(Kind) {
    return words("CertDownloadHttpError", "CertDownloadBadStatus", "JwkJsonParseFailed", "JwkBase64DecodeFailed",
                 "JwkRsaKeyConstructionFailed", "JwkNoKeysFound", "JwtMalformed", "JwtHeaderBase64DecodeFailed",
                 "JwtHeaderJsonParseFailed", "JwtNoKeyId", "JwtKeyMissing", "JwtExpired", "JwtInvalidAudience",
                 "JwtInvalidIssuer", "JwtVerifyFailed", "AudienceMissing");
  }
  Kind kind;
  std::string detail = {};
  std::string display() const;  // JwtVerifyFailed("bad signature")
};

using GoogleSigningKeys = std::map<std::string, std::shared_ptr<evp_pkey_st>>;  // RSA, by key id

Result<GoogleSigningKeys, GoogleSignInError> download_certs(const std::string& url);
// Reads a JSON Web Key Set. Ignores keys for other purposes, but fails if one of the signing keys is invalid.
Result<GoogleSigningKeys, GoogleSignInError> jwk_to_public_key(std::string_view key_set);

struct GoogleClaims {
  struct Audiences {
    std::vector<std::string> names;
    bool read_json(json::Reader& reader);  // one text, or a list
  };
  std::optional<int64_t> iat, exp, nbf;  // issued at, expires at, not valid before; in seconds since 1970
  // The issuer, and the subject, which is the user's permanent id.
  std::optional<std::string> iss, sub;
  std::optional<Audiences> aud;
  std::optional<std::string> email;
  std::optional<bool> email_verified;
  std::optional<std::string> hd;  // the domain of the organization whose Google Workspace hosts the account
  std::optional<std::string> name, given_name, family_name, locale;
};

struct GoogleTokenRules {
  // The token may contain this host name alone or with "https://" before it.
  std::string issuer = "accounts.google.com";
  std::optional<std::string> audience = {};  // the client id that the token must be issued for; nullopt accepts any
  std::chrono::seconds clock_tolerance = std::chrono::minutes(15);
  size_t longest_token = 1'000'000, longest_header = 8192;
};

Result<GoogleClaims, GoogleSignInError> decode_and_verify_token_claims(const GoogleSigningKeys& keys,
                                                                       std::string_view token,
                                                                       const GoogleTokenRules& rules = {});

// Returns true if the token proves that the user still owns its email address. `email_verified` alone doesn't prove
// that: Google checks an address that it doesn't host only once, and the address may have a new owner since then.
bool confirms_email_address(const GoogleClaims& claims);
