#pragma once
// A browser keeps its session cookie for twenty years, but the session ends much earlier. Endpoints that only read then
// treat the caller as anonymous.
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// Rejects callers whose session has ended. Call this in endpoints in which anonymous callers, too, may create or buy
// something. Otherwise, a page that is still open would store its user's work without an owner. Asks the database,
// because the cache may still contain the session. So the call isn't necessary for a user whom
// find_user_session_extended() has found, because that doesn't use the cache.
Result<void, CommonWebError> reject_ended_session(const Call& call);

// Makes the browser delete its session cookie.
void delete_session_cookie(const Call& call, http::Response& response);
// The same, but only if the session has ended. Does nothing if the database can't be asked.
void delete_cookie_of_ended_session(const Call& call, http::Response& response);
// The same, but only if the session could not be checked because the cookie is unreadable. After COOKIE_SIGNING_SECRET
// was replaced, the browser would otherwise keep sending such a cookie, and each request would fail.
void delete_unreadable_cookie(const Call& call, const SessionCheckerError& error, http::Response& response);
