#include "lib/runtime/anonymous_callers.h"

#include "lib/runtime/client.h"

namespace runtime {

static std::function<bool()> rule;

void limit_strangers(std::function<bool()> may_ask_others) { rule = std::move(may_ask_others); }

bool may_ask_others() {
  const Caller& caller = task_values().caller;
  bool is_stranger = !caller.address.empty() && caller.user.empty();
  if (!is_stranger || !rule) return true;
  auto& answer = task_ties().may_ask_others;
  if (!answer) answer = rule();
  return *answer;
}

}  // namespace runtime
