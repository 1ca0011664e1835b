#include "service/web/lumora_web/state/certs/google_sign_in_cert.h"

#include "lib/log/log.h"

Result<GoogleSigningKeys, GoogleSignInError> GoogleSignInCert::fetch_key_map(bool force) const {
  if (!force) {
    std::lock_guard lock(shared_->mutex);
    if (!shared_->keys.empty()) return shared_->keys;
  }
  log_info("Fetching Google Sign In certs...");
  auto keys = TRY(download_certs(shared_->url));
  std::lock_guard lock(shared_->mutex);
  shared_->keys = keys;
  return keys;
}
