#include "lib/http_server/held_memory.h"

namespace http {

static constexpr uint64_t most_of_address = 512 << 20;

static runtime::Tally& held() {
  static auto& tally = *new runtime::Tally;  // outlives whatever may still hold some
  return tally;
}

bool HeldMemory::set(uint64_t bytes) {
  if (!entry_) entry_.emplace(held());
  return entry_->set(bytes) <= most_of_address;
}

bool HeldMemory::is_exhausted() { return held().held_by(runtime::task_values().caller.address) > most_of_address; }

}  // namespace http
