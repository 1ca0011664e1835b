/*
 * Keeps the sets behind a reader-writer lock in shared state, so that a filter sees a replaced set
 * at its next lookup.
 */
#include "lib/request_filters/ip_ban_list.h"

#include <mutex>

#include "lib/deprecated/http_server_common/request.h"
#include "lib/request_filters/refusal.h"

void IpBanList::add_set(std::string name, const IpSet& addresses) const {
  IpSet set;
  // An entry without a plain form is kept as written. This work precedes the lock, so that lookups
  // wait only for the replacement.
  for (const auto& address : addresses) set.insert(plain_ip_address(address).value_or(address));
  std::unique_lock lock(shared_->mutex);
  shared_->sets.insert_or_assign(std::move(name), std::move(set));
}

// Compares texts exactly, so the address must already be in plain form.
bool IpBanList::contains(const std::string& ip_address) const {
  std::shared_lock lock(shared_->mutex);
  return std::ranges::any_of(shared_->sets, [&](const auto& named) { return named.second.contains(ip_address); });
}

http::Middleware banned_ip_filter(IpBanList bans) {
  return [bans](http::Request& request, const http::Handler& next) {
    return bans.contains(get_request_ip(request)) ? refusal(403, "address is banned") : next(request);
  };
}
