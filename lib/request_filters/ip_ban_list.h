#pragma once
#include <map>
#include <memory>
#include <set>
#include <shared_mutex>
#include <string>

#include "lib/http_server/http_server.h"

using IpSet = std::set<std::string>;

// Named sets of banned addresses, each replaced as a whole by whoever keeps it. Copies share the sets.
class IpBanList {
 public:
  IpBanList() : shared_(std::make_shared<Shared>()) {}
  void add_set(std::string name, IpSet set) const;
  bool contains(const std::string& ip_address) const;

 private:
  struct Shared {
    std::shared_mutex mutex;
    std::map<std::string, IpSet> sets;
  };
  std::shared_ptr<Shared> shared_;
};

// Answers 403 to clients whose address is in the list.
http::Middleware banned_ip_filter(IpBanList bans);
