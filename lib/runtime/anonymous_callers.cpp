/*
 * Only a caller with an address but no user is put to the rule, and the answer is kept in the
 * client context, so a request's later checks reuse it.
 */
#include "lib/runtime/anonymous_callers.h"

#include "lib/runtime/client.h"

namespace runtime {

static std::function<bool()> rule;

void limit_anonymous_callers(std::function<bool()> may_call_third_parties) { rule = std::move(may_call_third_parties); }

bool may_call_third_parties() {
  const Caller& caller = task_values().caller;
  bool is_anonymous = !caller.address.empty() && caller.user.empty();
  if (!is_anonymous || !rule) return true;
  auto& answer = client_context().may_call_third_parties;
  if (!answer) answer = rule();
  return *answer;
}

}  // namespace runtime
