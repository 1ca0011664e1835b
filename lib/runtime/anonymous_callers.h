#pragma once
// Whoever hasn't signed in (see Caller) has others outside asked only so often, whichever endpoint it is.
#include <functional>

namespace runtime {

// The server's rule, asked once for each request, in the task that works for a stranger. To be set before there is any;
// without one nothing is limited.
void limit_anonymous_callers(std::function<bool()> may_call_third_parties);

// Whether the work under way may ask them. lib/http_client wants to know that; ask yourself before something that would
// be left behind, such as a spent idempotency token: who is refused may send the same request later.
bool may_call_third_parties();

}  // namespace runtime
