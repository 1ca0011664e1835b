#pragma once
// What guards the login challenges, whose endpoints are open to callers without an account.
#include <chrono>
#include <deque>
#include <map>
#include <mutex>
#include <string>

#include "lib/http_server/http_server.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// Counts each client's calls for a minute from the first. This server only: others count for themselves.
class LoginChallengeLimiter {
 public:
  using Clock = std::chrono::steady_clock;
  // The strict limit and the other one are counted apart.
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

// The client's address in its canonical form, or 429 when it calls too often.
Result<std::string, CommonWebError> admit_client(const http::Request& request, bool strict);

// The two secrets of a challenge: 32 random bytes as 43 characters, of which only the digest is kept.
std::string new_secret();
Result<std::string, CommonWebError> secret_hash(std::string_view secret);  // 401 for any other text
// For people to compare: without vowels, so that it spells nothing.
std::string new_confirmation_code();

// Only pages of the web site FRONT_END_DOMAIN may ask for a decision, and on a developer's machine its local front end.
Result<void, CommonWebError> require_approval_origin(const http::Request& request);
// The page on which a signed-in user decides.
Result<std::string, CommonWebError> verification_page(const http::Request& request);
