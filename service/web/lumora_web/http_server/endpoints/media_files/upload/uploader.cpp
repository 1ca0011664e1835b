/*
 * Works out who sends a request and whether the upload may go on. The functions that read an
 * uploader differ in the credentials they accept, but all return an Uploader whose `user` is empty
 * for anonymous clients, and rate_limit_upload() relies on that field, so it must come after them.
 * The idempotency functions need no uploader: one spends the token at once, the other only looks
 * it up for uploads that spend it later.
 */
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploader.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/log/log.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/idempotency_tokens/idempotency_tokens.h"
#include "service/web/lumora_web/http_server/session/ended_session.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/validations/texts.h"
#include "service/web/lumora_web/http_server/web_utils/idempotency.h"
#include "service/web/lumora_web/state/server_state.h"

// The other functions for web requests start from this and add the account, which is why users
// keep their visitor token and address.
static Uploader anonymous_uploader(const Call& call) {
  return {.visitor = call.server.visitor_cookies.get_avt_token_from_request(call.request),
          .ip_address = get_request_ip(call.request)};
}

static Uploader uploader_of(const Call& call, const SessionUserRecord& user) {
  auto uploader = anonymous_uploader(call);
  uploader.user = user.user_token;
  uploader.preferred_visibility = user.preferred_tts_result_visibility;
  uploader.features = UserSessionFeatureFlags::from_optional_str(user.maybe_feature_flags);
  return uploader;
}

static std::unexpected<MediaFileUploadError> refusal_of_guard(const CommonWebError& error, std::string_view what) {
  // Only a lack of authorization is reported as such. Any other kind, such as a failed lookup,
  // becomes a server error with `what` as its text and the details as its cause.
  if (error.kind() == CommonWebError::NotAuthorized)
    return fail(MediaFileUploadError(MediaFileUploadError::NotAuthorized));
  return upload_server_error(what, Error(error.debug()));
}

Result<Uploader, MediaFileUploadError> read_web_upload_session(const Call& call,
                                                               const MediaFileUploadError& when_banned,
                                                               Programs programs) {
  // Bypasses the session cache, because the file gets the visibility that its owner prefers now.
  auto session = call.server.session_checker.maybe_get_user_session_extended(call.request);
  if (!session) return upload_server_error("Session checker error", session.error());
  if (!*session) {
    // Without this guard, somebody whose session has ended would upload anonymously without
    // noticing, and the file wouldn't belong to their account.
    auto admitted = reject_ended_session(call);
    // The second guard runs only if the first has admitted the request, so it can't overwrite a
    // refusal. Programs::Anonymous skips it, and an API key is then ignored.
    if (admitted && programs == Programs::Rejected) admitted = reject_program(call);
    if (!admitted) return refusal_of_guard(admitted.error(), "Ended session lookup error");
    return anonymous_uploader(call);
  }
  const auto& user = **session;
  // The endpoint chooses this error, because the older ones don't tell users that they are banned.
  if (user.is_banned) {
    log_warn("user is banned: {}", debug(user.user_token));
    return fail(when_banned);
  }
  return uploader_of(call, user);
}

Result<Uploader, MediaFileUploadError> uploader_if_admitted(const Call& call,
                                                            const Result<SessionUserRecord, CommonWebError>& user) {
  if (user) return uploader_of(call, *user);
  return refusal_of_guard(user.error(), "User session error");
}

Result<Uploader, MediaFileUploadError> read_upload_session(const Call& call) {
  // The mere presence of the header decides. If its credential is refused, the session cookie
  // isn't tried.
  if (!call.request.header("Authorization")) return read_web_upload_session(call);
  auto caller = require_any_session_or_key(call);
  if (!caller) return refusal_of_guard(caller.error(), "Header credential lookup error");
  auto uploader = anonymous_uploader(call);
  uploader.user = caller->user_token;
  uploader.features = UserSessionFeatureFlags::from_optional_str(caller->maybe_feature_flags);
  return uploader;
}

Result<Uploader, MediaFileUploadError> read_api_key_uploader(const Call& call) {
  auto caller = require_api_key_user(call);
  // The visitor stays empty, as programs identify themselves only by their key.
  if (caller)
    return Uploader{.user = caller->user_token,
                    .ip_address = get_request_ip(call.request),
                    .features = {{UserFeatureFlag::UseQt}}};  // only the web site limits QuickTime to some users
  // A failed lookup must not look like a wrong key, so it is reported as a server error. Only a
  // real refusal gets the text about the key.
  if (caller.error().kind() != CommonWebError::NotAuthorized)
    return upload_server_error("API key lookup error", Error(caller.error().debug()));
  return fail(MediaFileUploadError(MediaFileUploadError::NotAuthorizedVerbose, "invalid or missing API key"));
}

Result<void, MediaFileUploadError> rate_limit_upload(const Call& call, const Uploader& uploader) {
  const auto& limiters = call.server.rate_limiters;
  // Users and anonymous clients have separate limits. A visitor token alone doesn't make somebody
  // a user.
  TRY((uploader.user ? limiters.file_upload_logged_in : limiters.file_upload_logged_out)
          .rate_limit_request(call.request));
  return {};
}

Result<void, MediaFileUploadError> validate_and_spend_idempotency_token(const Call& call, std::string_view token,
                                                                        std::string_view when_repeated) {
  // The format comes first, so that a malformed token isn't sent to the database.
  TRY(validate_idempotency_token_format(token));
  if (spend_idempotency_token(call.server.mysql, token)) return {};
  return refuse_upload(std::string(when_repeated));
}

Result<void, MediaFileUploadError> validate_unused_idempotency_token(const Call& call, std::string_view token) {
  TRY(validate_idempotency_token_format(token));
  auto is_used = mysql_queries::log_failure(LogLevel::Error, "Error looking up idempotency token",
                                            mysql_queries::is_idempotency_token_used(call.server.mysql, token));
  // If the lookup itself fails, the token counts as used. The client then sees the same refusal as
  // for a repeated token, and only the log tells the two apart.
  if (is_used.value_or(true)) return refuse_upload("invalid idempotency token");
  return {};
}
