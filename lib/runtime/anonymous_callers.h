#pragma once
// Whoever hasn't signed in (see Caller) has others outside asked only so often, whichever endpoint it is.
#include <functional>

namespace runtime {

// The server's rule, asked once for each request, in the task that works for a stranger. To be set before there is any;
// without one nothing is limited.
void limit_strangers(std::function<bool()> may_ask_others);

// Whether the work under way may ask them. lib/http_client wants to know that; ask yourself before something that would
// be left behind, such as a spent idempotency token: who is refused may send the same request later.
bool may_ask_others();

}  // namespace runtime
