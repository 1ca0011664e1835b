/*
 * Decides who may use the login challenges and makes their secrets. admit_client finds the
 * caller's address and asks one limiter, shared by the whole process, whether the call is allowed.
 * The limiter keeps its windows in a map for lookup and in a queue for age, and both must hold the
 * same entries. Secrets are handed out as text, and secret_hash turns such a text into the digest
 * used for lookups. The last functions tie approvals to the web site's own pages.
 */
#include "service/web/lumora_web/http_server/endpoints/login_challenges/security.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/easyenv/env.h"
#include "lib/encoding/base64.h"
#include "lib/hashing/hashing.h"
#include "lib/random/random.h"
#include "lib/text/hex.h"
#include "service/web/lumora_web/http_server/requests/requested_host.h"

using enum CommonWebError::Kind;

// ---- The rate limit ----

void LoginChallengeLimiter::forget_oldest() {
  // The map entry must go first, because the queue holds the iterator to it. Other iterators in
  // the queue stay valid when a map entry is erased.
  windows_.erase(oldest_first_.front());
  oldest_first_.pop_front();
}

bool LoginChallengeLimiter::admits(std::string_view ip_address, bool strict, Clock::time_point now) {
  constexpr size_t most_windows = 10'000;
  std::scoped_lock lock(mutex_);
  // New windows are appended at the back, so the loop can stop at the first one that is less than
  // a minute old.
  while (!oldest_first_.empty() && now - oldest_first_.front()->second.start >= std::chrono::minutes(1))
    forget_oldest();
  // insert leaves an existing window as it is, so further calls don't extend its minute.
  auto [window, is_new] = windows_.insert({{std::string(ip_address), strict}, {.start = now}});
  if (is_new) oldest_first_.push_back(window);
  // Forgetting a client resets its limit. Attackers gain nothing by that: with enough addresses to cause it, they could
  // just as well call from each of them.
  if (windows_.size() > most_windows) forget_oldest();
  // window is still valid here: a new one is at the back, and forget_oldest removes the front of
  // more than 10,000.
  uint32_t most_calls = strict ? 10 : 120;
  // Calls are counted only below the limit. The tenth strict call raises 9 to 10 and passes, while
  // the eleventh leaves 10 and is refused.
  return window->second.calls < most_calls && ++window->second.calls;
}

// Callers without any readable address share the window of 0.0.0.0.
static std::string request_ip(const http::Request& request) {
  if (auto address = plain_ip_address(get_request_ip(request))) return *address;
  return plain_ip_address(request.peer_address).value_or("0.0.0.0");
}

Result<std::string, CommonWebError> admit_client(const http::Request& request, bool strict) {
  static LoginChallengeLimiter limiter;
  auto ip_address = request_ip(request);
  // The limit applies to the key derived from the address, but callers get the address itself to
  // store.
  if (!limiter.admits(client_key_of_address(ip_address), strict)) return fail(CommonWebError(TooManyRequests));
  return ip_address;
}

// ---- Secrets ----

std::string new_secret() {
  std::array<unsigned char, 32> bytes;
  fill_random(bytes);
  return base64url_encode({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

Result<std::string, CommonWebError> secret_hash(std::string_view secret) {
  auto bytes = base64url_decode(secret);
  // 43 characters carry 258 bits for 256 bits of data, so several texts could decode to the same
  // bytes. Encoding them again accepts just one, which matters because the text is hashed and not
  // the bytes.
  if (!bytes || bytes->size() != 32 || base64url_encode(*bytes) != secret) return fail(CommonWebError(NotAuthorized));
  return from_hex(sha256_hash_bytes(secret)).value();
}

// 20 letters in 8 places give 25.6 billion codes.
std::string new_confirmation_code() { return random_characters("BCDFGHJKLMNPQRSTVWXZ", 8); }

// ---- The web site ----

static constexpr const char* domain_setting = "FRONT_END_DOMAIN";

// The colon is part of the comparison, so a host such as localhost.example doesn't count as local.
static bool is_local(const http::Request& request) {
  auto host = requested_host(request);
  return host.starts_with("localhost:") || host.starts_with("127.0.0.1:");
}

Result<void, CommonWebError> require_approval_origin(const http::Request& request) {
  // A missing header becomes an empty text, which equals none of the origins below and ends in
  // 403.
  auto origin = request.header("Origin").value_or("");
  if (auto domain = get_env_string_optional(domain_setting))
    for (auto subdomain : {"", "app.", "www."})
      if (origin == fmt::format("https://{}{}", subdomain, *domain)) return {};
  if (is_local(request))
    for (auto local :
         {"http://localhost:4200", "http://localhost:4201", "http://127.0.0.1:4200", "http://127.0.0.1:4201"})
      if (origin == local) return {};
  return fail(CommonWebError(Forbidden));
}

Result<std::string, CommonWebError> verification_page(const http::Request& request) {
  if (is_local(request)) return "http://localhost:4201/login/desktop";
  // Fails if the domain isn't set, so no challenge is created without a page to approve it on.
  return fmt::format("https://app.{}/login/desktop", TRY(get_env_string_required(domain_setting)));
}
