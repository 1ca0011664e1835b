#pragma once
// Who sends a file, and how most uploads begin:
//
//   auto uploader = TRY(read_upload_session(call));
//   TRY(rate_limit_upload(call, uploader));
//   TRY(validate_and_spend_idempotency_token(call, form->uuid_idempotency_token));
#include "schema/public/enums/accounts.h"
#include "schema/public/tokens/tokens.h"
#include "schema/public/user_session_feature_flags.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/upload_error.h"
#include "service/web/lumora_web/http_server/form.h"
#include "service/web/lumora_web/http_server/session/session_checker.h"

struct Uploader {
  std::optional<UserToken> user;                         // none: anonymous
  std::optional<AnonymousVisitorTrackingToken> visitor;  // of users as well
  std::string ip_address;
  Visibility preferred_visibility = Visibility::Public;  // for files that come without one
  UserSessionFeatureFlags features = {};
};

// An Authorization header decides alone. Without one the session does, and without that the uploader is anonymous.
Result<Uploader, MediaFileUploadError> read_upload_session(const Call& call);
// For endpoints that only know the web site's own sessions.
Result<Uploader, MediaFileUploadError> read_web_upload_session(const Call& call,
                                                               const MediaFileUploadError& when_banned = {
                                                                   MediaFileUploadError::NotAuthorizedVerbose,
                                                                   "user is banned"});
// For the endpoints of programs, which look at no cookie.
Result<Uploader, MediaFileUploadError> read_api_key_uploader(const Call& call);
using ReadUploader = Result<Uploader, MediaFileUploadError> (*)(const Call& call);

// For endpoints that not everybody may call. Takes what their guard has answered.
Result<Uploader, MediaFileUploadError> uploader_if_admitted(const Call& call,
                                                            const Result<SessionUserRecord, CommonWebError>& user);

Result<void, MediaFileUploadError> rate_limit_upload(const Call& call, const Uploader& uploader);
// Marks the token as used. Fails if it is malformed or was used before; the latter is reported with `when_repeated`.
// After a success the upload continues even if its client disconnects, and the token stays used even if the upload
// fails.
Result<void, MediaFileUploadError> validate_and_spend_idempotency_token(
    const Call& call, std::string_view token, std::string_view when_repeated = "invalid idempotency token");
// Refuses a spent one. For uploads that first make a film, and only for who waits for it: they spend the token just
// before they store the film, so that whoever has left may try again.
Result<void, MediaFileUploadError> validate_unused_idempotency_token(const Call& call, std::string_view token);
