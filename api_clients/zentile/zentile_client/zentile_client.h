#pragma once
// Orders generations from another deployment of this system, through its unified API.
#include "schema/public/enums/models.h"
#include "schema/zentile_api_defs/omni_gen/responses.h"

// Cookies that the other deployment issued to a visitor or a user, on whose behalf the requests are made.
struct LumoraCredentialSet {
  std::optional<std::string> visitor_cookie, session_cookie;
};

struct ZentileClient {
  std::string origin;  // without a slash at the end
  LumoraCredentialSet credentials = {};
};

enum class LumoraErrorKind : uint8_t {
  InvalidRequest,
  Unauthorized,
  PaymentRequired,
  Forbidden,
  NotFound,
  TooManyRequests,
  InternalServerError,
  CloudflareError,
  DeserializationError,
  Timeout,
  NetworkError,
  OtherHttpClientError,
  Other,
};
constexpr auto words_of(LumoraErrorKind) {
  return words("InvalidRequest", "Unauthorized", "PaymentRequired", "Forbidden", "NotFound", "TooManyRequests",
               "InternalServerError", "CloudflareError", "DeserializationError", "Timeout", "NetworkError",
               "OtherHttpClientError", "Other");
}

struct LumoraError {
  LumoraErrorKind kind;
  std::string message;                               // usually the body of the error response
  std::optional<std::string> backend_hostname = {};  // only for InternalServerError
  std::string display() const;
};

// Orders a generation. `record` is the request record for the medium, as JSON. For images, only the first job is
// returned. The request has no time limit and is never repeated.
Result<OmniGenGenerateResponse, LumoraError> omni_gen_generate(const ZentileClient& client, CommonModelClass medium,
                                                               std::string record);
