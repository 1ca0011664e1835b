/*
 * Applies the rule only to callers with an address but no user. Everyone else may always ask, and
 * so may strangers while no rule is set.
 */
#include "lib/runtime/strangers.h"

#include "lib/runtime/runtime.h"

namespace runtime {

static std::function<bool()> rule;

void limit_strangers(std::function<bool()> may_ask_others) { rule = std::move(may_ask_others); }

bool may_ask_others() {
  const Caller& caller = task_values().caller;
  bool is_stranger = !caller.address.empty() && caller.user.empty();
  return !is_stranger || !rule || rule();
}

}  // namespace runtime
