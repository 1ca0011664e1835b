#pragma once
// Identifies who uploads a file. Most uploads begin like this:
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
  std::optional<UserToken> user;                         // nullopt if anonymous
  std::optional<AnonymousVisitorTrackingToken> visitor;  // also set for users
  std::string ip_address;
  Visibility preferred_visibility = Visibility::Public;  // for files whose form names none
  UserSessionFeatureFlags features = {};
};

// What an endpoint that accepts only sessions does with a program, which sends an API key or an MCP session instead.
enum class Programs : uint8_t { Rejected, Anonymous };

// Identifies the uploader by the Authorization header or, only if there is none, by the session. Without either, the
// uploader is anonymous.
Result<Uploader, MediaFileUploadError> read_upload_session(const Call& call);
// The same for endpoints that accept only sessions.
Result<Uploader, MediaFileUploadError> read_web_upload_session(
    const Call& call,
    const MediaFileUploadError& when_banned = {MediaFileUploadError::NotAuthorizedVerbose, "user is banned"},
    Programs programs = Programs::Rejected);
// Identifies the uploader by an API key, for the endpoints of programs, which accept nothing else.
Result<Uploader, MediaFileUploadError> read_api_key_uploader(const Call& call);
using ReadUploader = Result<Uploader, MediaFileUploadError> (*)(const Call& call);

// Converts the result of a guard, for endpoints that not everyone may use.
Result<Uploader, MediaFileUploadError> uploader_if_admitted(const Call& call,
                                                            const Result<SessionUserRecord, CommonWebError>& user);

Result<void, MediaFileUploadError> rate_limit_upload(const Call& call, const Uploader& uploader);
// Marks the token as used. Fails if it is malformed or was used before; the latter is reported with `when_repeated`.
// After a success the upload continues even if its client disconnects, and the token stays used even if the upload
// fails.
Result<void, MediaFileUploadError> validate_and_spend_idempotency_token(
    const Call& call, std::string_view token, std::string_view when_repeated = "invalid idempotency token");
// Fails if the token was used before, but doesn't mark it as used. For uploads that make a video first: they spend the
// token just before they store the video. If the client disconnects while it waits, the upload ends, and the client may
// repeat it with the same token.
Result<void, MediaFileUploadError> validate_unused_idempotency_token(const Call& call, std::string_view token);
