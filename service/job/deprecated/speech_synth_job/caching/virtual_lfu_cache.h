#pragma once
#include <vector>

#include "lib/result/result.h"

// Keeps track of the synthesizers that the sidecar has in memory, without asking the sidecar. This works because each
// request to the sidecar names the model that it must unload.
class VirtualLfuCache {
 public:
  static Result<VirtualLfuCache> with_capacity(size_t capacity);

  bool in_cache(const std::string& key) const;
  // Counts a use of the key. If there is no room for a new key, removes the least used one and returns it. If several
  // are equally used, removes the one whose last use is the oldest.
  std::optional<std::string> insert_returning_replaced(const std::string& key);

 private:
  struct Entry {
    std::string key;
    uint64_t uses = 0;
  };
  size_t capacity_ = 1;
  std::vector<Entry> entries_;  // only a few, ordered by their last use
};
