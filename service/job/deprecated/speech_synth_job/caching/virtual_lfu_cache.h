#pragma once
#include <vector>

#include "lib/result/result.h"

// Our account of which synthesizers the sidecar has in its memory. We never ask it: the account is true because each
// request tells the sidecar which one has left it.
class VirtualLfuCache {
 public:
  static Result<VirtualLfuCache> with_capacity(size_t capacity);

  bool in_cache(const std::string& key) const;
  // Counts a use. Room for a new key is made by the least used one; of several, by the first to have reached its count.
  std::optional<std::string> insert_returning_replaced(const std::string& key);

 private:
  struct Entry {
    std::string key;
    uint64_t uses = 0;
  };
  size_t capacity_ = 1;
  std::vector<Entry> entries_;  // a handful, in the order of their last use
};
