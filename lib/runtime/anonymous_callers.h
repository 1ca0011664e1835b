#pragma once
// Limits how often anonymous callers (see Caller) can cause requests to third parties, whichever endpoint they call.
#include <functional>

namespace runtime {

// Sets the rule that decides whether an anonymous caller's request may call third parties. The rule runs at most once
// per request, in the request's task. Set it before the first request arrives. Without a rule, nothing is limited.
void limit_anonymous_callers(std::function<bool()> may_call_third_parties);

// Returns whether the current task may call third parties. lib/http_client checks this before each request. Check it
// yourself before a step that can't be undone, such as spending an idempotency token: otherwise, a caller who is
// rejected couldn't send the same request again later.
bool may_call_third_parties();

}  // namespace runtime
