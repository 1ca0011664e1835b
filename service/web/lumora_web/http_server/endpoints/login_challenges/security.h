#pragma once
// Protects the login challenges, whose endpoints are open to anonymous callers.
#include <chrono>
#include <deque>
#include <map>
#include <mutex>
#include <string>

#include "lib/http_server/http_server.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// Limits how often each client may call per minute. The minute starts with the client's first call. Each server counts
// only the calls that it receives.
class LoginChallengeLimiter {
 public:
  using Clock = std::chrono::steady_clock;
  // Returns false if the client has reached the limit. Calls with the strict limit are counted separately.
  bool admits(std::string_view ip_address, bool strict, Clock::time_point now = Clock::now());

 private:
  struct Window {
    Clock::time_point start;
    uint32_t calls = 0;
  };
  using Windows = std::map<std::pair<std::string, bool>, Window>;

  void forget_oldest();

  std::mutex mutex_;
  Windows windows_;
  std::deque<Windows::iterator> oldest_first_;
};

// Returns the client's address in its canonical form, or fails with 429 if the client calls too often.
Result<std::string, CommonWebError> admit_client(const http::Request& request, bool strict);

// Returns 32 random bytes as 43 characters. Each challenge has two such secrets, and only their digests are stored.
std::string new_secret();
Result<std::string, CommonWebError> secret_hash(std::string_view secret);  // 401 for any other text
// Returns a code that the user compares on both screens. It has no vowels, so that it doesn't spell words.
std::string new_confirmation_code();

// Fails with 403 unless the request comes from a page of the web site FRONT_END_DOMAIN, or from the local front end on
// a developer's machine.
Result<void, CommonWebError> require_approval_origin(const http::Request& request);
// Returns the URL of the page on which the signed-in user decides.
Result<std::string, CommonWebError> verification_page(const http::Request& request);
