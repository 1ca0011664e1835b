#pragma once
// Counts, per client address, the bytes of request bodies and responses that are in memory. A body counts until its
// request ends, and a response while the client is still receiving it.
#include <optional>

#include "lib/runtime/usage_by_address.h"

namespace http {

class HeldMemory {
 public:
  // Replaces the previous number of bytes. Returns false if the address uses too much, and the bytes must not be kept.
  bool set(uint64_t bytes);

 private:
  std::optional<runtime::UsageByAddress::Entry> entry_;  // the address is known when the first bytes are kept
};

}  // namespace http
