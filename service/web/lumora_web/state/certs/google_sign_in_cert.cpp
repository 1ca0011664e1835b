/*
 * Gives the key cache a download callback, which holds its own copy of the address because it runs
 * later.
 */
#include "service/web/lumora_web/state/certs/google_sign_in_cert.h"

#include "lib/log/log.h"

GoogleSignInCert::GoogleSignInCert(const std::string& url)
    : keys_(
          [url] {
            log_info("Fetching Google Sign In certs...");
            return download_certs(url);
          },
          std::chrono::steady_clock::duration::max()) {}
