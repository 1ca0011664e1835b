/*
 * Chooses among cookies of the same name by verifying them from the last to the first, which takes
 * the last as the newest.
 */
#include "lib/session_cookies/signed_cookie.h"

#include "lib/http/cookie.h"

std::optional<std::string_view> find_signed_cookie(const http::Headers& headers, std::string_view name,
                                                   const JwtSigner& signer) {
  constexpr size_t most = 20;  // a browser sends one per matching domain, but a client may send thousands
  auto cookies = http::find_cookies(headers, name);
  if (cookies.empty()) return std::nullopt;
  // Limits the number of HMACs per request. Of 5001 cookies, the first 4981 are dropped
  // unverified.
  if (cookies.size() > most) cookies.erase(cookies.begin(), cookies.end() - most);
  auto is_signed = [&](std::string_view text) { return signer.verify(text).has_value(); };
  auto newest = std::ranges::find_if(cookies.rbegin(), cookies.rend(), is_signed);
  // Without a signed cookie, the caller still gets a value, whose verification then fails. Only a
  // missing cookie gives nullopt.
  return newest == cookies.rend() ? cookies.back() : *newest;
}
