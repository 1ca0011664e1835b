#include "lib/http_server/held_memory.h"

namespace http {

bool HeldMemory::set(uint64_t bytes) {
  static auto& of_all = *new runtime::UsageByAddress(2560ull << 20);  // never destroyed, because entries refer to it
  if (!entry_) entry_.emplace(of_all);
  return entry_->set(bytes);
}

}  // namespace http
