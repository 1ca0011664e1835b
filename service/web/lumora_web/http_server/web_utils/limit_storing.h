#pragma once
#include "service/web/lumora_web/http_server/session/guards.h"

// Limits how often a caller may store something in an endpoint that needs no login. The limiter is LOGGED_OUT for
// anonymous callers and API_HIGH_PRIORITY for users. Each route is counted separately, so that a school class whose
// visits were recorded can still sign up. Each user is counted separately, because all users in an office share one
// address.
Result<void, CommonWebError> limit_storing(const Call& call, const std::optional<SessionUserRecord>& user);
