#pragma once
#include <map>
#include <memory>
#include <set>
#include <shared_mutex>
#include <string>

#include "lib/http_server/http_server.h"

using IpSet = std::set<std::string>;

// Named sets of banned addresses. Each set is replaced as a whole by the code that loads it. All copies of a list have
// the same sets. The addresses may be copied from a log, for example with a port.
class IpBanList {
 public:
  IpBanList() : shared_(std::make_shared<Shared>()) {}
  void add_set(std::string name, const IpSet& addresses) const;
  bool contains(const std::string& ip_address) const;

 private:
  struct Shared {
    std::shared_mutex mutex;
    std::map<std::string, IpSet> sets;
  };
  std::shared_ptr<Shared> shared_;
};

// Responds with 403 if the client's address is in the list.
http::Middleware banned_ip_filter(IpBanList bans);
