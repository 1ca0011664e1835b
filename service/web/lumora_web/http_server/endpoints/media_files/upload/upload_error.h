#pragma once
// The error of the upload endpoints. Clients get its name as JSON, and the message where there is one: "RateLimited",
// {"BadInput":"no uuid"}.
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
  operator CommonWebError() const;  // for endpoints that answer in the usual form

 private:
  Kind kind_;
  std::string message_;  // of BadInput and the verbose ones
};

// return refuse_upload("no uuid");
std::unexpected<MediaFileUploadError> refuse_upload(std::string message);
// The reason goes to the log; clients don't learn it.
std::unexpected<MediaFileUploadError> upload_server_error(std::string_view what, const Error& reason);
