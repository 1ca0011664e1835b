#pragma once
#include <memory>
#include <mutex>

#include "api_clients/google_sign_in/google_sign_in.h"

// Google's signing keys, kept from the first sign-in on. Copies share them.
class GoogleSignInCert {
 public:
  GoogleSignInCert() : GoogleSignInCert("") {}
  explicit GoogleSignInCert(std::string url) : shared_(std::make_shared<Shared>(std::move(url))) {}

  // Google changes its keys now and then: whoever can't verify a token with these downloads new ones by force.
  Result<GoogleSigningKeys, GoogleSignInError> fetch_key_map(bool force) const;

 private:
  struct Shared {
    const std::string url;
    std::mutex mutex = {};
    GoogleSigningKeys keys = {};  // empty until the first download
  };
  std::shared_ptr<Shared> shared_;
};
