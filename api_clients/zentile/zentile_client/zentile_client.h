#pragma once
// Has another deployment of this system generate, through its unified API.
#include "schema/public/enums/models.h"
#include "schema/zentile_api_defs/omni_gen/responses.h"

// The cookies that the API gave a visitor or a user, as whom the calls then count.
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
  std::string message;                               // the body of a refusal
  std::optional<std::string> backend_hostname = {};  // of an internal server error
  std::string display() const;
};

// Posts the JSON of the medium's request record. Of images only the first job is told. One request, without a time
// limit and never repeated.
Result<OmniGenGenerateResponse, LumoraError> omni_gen_generate(const ZentileClient& client, CommonModelClass medium,
                                                               std::string record);
