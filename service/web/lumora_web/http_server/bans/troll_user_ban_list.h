#pragma once
// The user tokens of people who abuse the service. Staff list them in files.
#include <filesystem>
#include <map>
#include <memory>
#include <set>
#include <shared_mutex>
#include <string>

#include "lib/result/result.h"

using TrollUserSet = std::set<std::string>;

Result<TrollUserSet> load_user_token_set_from_file(const std::filesystem::path& path);

// Named sets of user tokens. Copies of the list share the same sets.
class TrollUserBanList {
 public:
  TrollUserBanList() : shared_(std::make_shared<Shared>()) {}
  std::optional<TrollUserSet> add_set(std::string name, TrollUserSet set) const;  // returns the replaced set
  size_t total_user_token_count() const;                                          // a token in two sets counts twice

 private:
  struct Shared {
    std::shared_mutex mutex;
    std::map<std::string, TrollUserSet> sets;
  };
  std::shared_ptr<Shared> shared_;
};

// Loads all files in USER_TOKEN_TROLL_BAN_DIRECTORY. Returns an empty list if one of them can't be read.
TrollUserBanList load_troll_user_token_bans();
