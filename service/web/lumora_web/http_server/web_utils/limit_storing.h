#pragma once
#include "service/web/lumora_web/http_server/session/guards.h"

// For what anybody may have us store: visitors by LOGGED_OUT, users by API_HIGH_PRIORITY. Each route counts by itself,
// so that a class that comes by a link can still sign up, and each user, since an office has one address.
Result<void, CommonWebError> limit_storing(const Call& call, const std::optional<SessionUserRecord>& user);
