#pragma once
#include "service/web/lumora_web/http_server/session/guards.h"

// Limits how often a caller may store something, in endpoints that need no login or insert long texts. The limiter is
// LOGGED_OUT for anonymous callers and API_HIGH_PRIORITY for users. Each route is counted separately. Otherwise,
// recording the visits of a school class, which shares one address, could use up the limit, and the class couldn't sign
// up. Each user is counted separately, because all users in an office share one address.
Result<void, CommonWebError> limit_storing(const Call& call, const std::optional<SessionUserRecord>& user);
