#pragma once
#include "api_clients/google_sign_in/google_sign_in.h"
#include "lib/caching/published_keys.h"

// Google's signing keys. They are downloaded at the first sign-in, and then kept.
class GoogleSignInCert {
 public:
  GoogleSignInCert() : GoogleSignInCert("") {}
  explicit GoogleSignInCert(const std::string& url);

  // Returns the keys. Google replaces them now and then, so if they can't verify a token, call this again with `force`
  // to download newer ones.
  Result<GoogleSigningKeys, GoogleSignInError> fetch_key_map(bool force) const {
    return force ? keys_.get_newer() : keys_.get();
  }

 private:
  PublishedKeys<GoogleSigningKeys, GoogleSignInError> keys_;
};
