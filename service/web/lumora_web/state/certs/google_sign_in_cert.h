#pragma once
#include "api_clients/google_sign_in/google_sign_in.h"
#include "lib/caching/published_keys.h"

// Google's signing keys, kept from the first sign-in on.
class GoogleSignInCert {
 public:
  GoogleSignInCert() : GoogleSignInCert("") {}
  explicit GoogleSignInCert(const std::string& url);

  // Google changes its keys now and then: whoever can't verify a token with these asks for newer ones by force.
  Result<GoogleSigningKeys, GoogleSignInError> fetch_key_map(bool force) const {
    return force ? keys_.get_newer() : keys_.get();
  }

 private:
  PublishedKeys<GoogleSigningKeys, GoogleSignInError> keys_;
};
