#pragma once
// The error of the upload endpoints. Clients get its name as JSON, together with its message if it has one:
// "RateLimited", {"BadInput":"no uuid"}.
#include "service/web/lumora_web/http_server/rate_limiter/redis_rate_limiter.h"
#include "service/web/lumora_web/http_server/validations/invalid_input.h"

class MediaFileUploadError {
 public:
  enum Kind : uint8_t {
    BadInput,
    NotAuthorized,
    NotAuthorizedVerbose,
    NotFoundVerbose,
    MustBeLoggedIn,
    ServerError,
    ServerErrorVerbose,
    RateLimited,
  };

  MediaFileUploadError(Kind kind, std::string message = {}) : kind_(kind), message_(std::move(message)) {}
  MediaFileUploadError(const InvalidInput& error) : MediaFileUploadError(BadInput, error.message) {}
  MediaFileUploadError(const RateLimitExceeded&) : MediaFileUploadError(RateLimited) {}

  Kind kind() const { return kind_; }
  http::Response error_response() const;
  operator CommonWebError() const;  // for endpoints with the usual error format

 private:
  Kind kind_;
  std::string message_;  // only of BadInput and the verbose kinds
};

// Rejects an upload with BadInput:  return refuse_upload("no uuid");
std::unexpected<MediaFileUploadError> refuse_upload(std::string message);
// Logs the reason, which clients don't get to see.
std::unexpected<MediaFileUploadError> upload_server_error(std::string_view what, const Error& reason);
