#pragma once
// Signs claims as a JWT, with an HMAC-SHA256 that uses the server's secret.
#include <optional>
#include <string>
#include <string_view>

#include "lib/result/result.h"

struct JwtSignerError {
  enum Kind : uint8_t { JwtVerifyError, JwtSignError, JwtInvalidKeyLength } kind;
  std::string display() const;
  std::string debug() const;  // the name of the kind
};

class JwtSigner {
 public:
  static Result<JwtSigner, JwtSignerError> from_secret(std::string secret);  // fails if it is empty

  Result<std::string, JwtSignerError> sign(std::string_view claims_json) const;
  // Returns the claims' JSON if it was signed with this secret. The caller has to check that these are the claims it
  // expects.
  Result<std::string, JwtSignerError> verify(std::string_view token) const;

 private:
  explicit JwtSigner(std::string secret) : secret_(std::move(secret)) {}
  Result<std::string, JwtSignerError> signature_of(std::string_view text) const;
  std::string secret_;
};
