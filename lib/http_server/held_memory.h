#pragma once
// The bodies and answers that are in memory until a client has sent or taken the rest, or until it is his turn, counted
// by his address.
#include <optional>

#include "lib/runtime/usage_by_address.h"

namespace http {

class HeldMemory {
 public:
  bool set(uint64_t bytes);  // in place of what it was; false: its address has too much, and mustn't keep this

 private:
  std::optional<runtime::UsageByAddress::Entry> entry_;  // the address is known when the first bytes are kept
};

}  // namespace http
