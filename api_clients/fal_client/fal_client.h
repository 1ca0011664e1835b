#pragma once
// Hands work to fal's queue. The result comes later, to the webhook.
#include "api_clients/fal_client/fal_input.h"
#include "api_clients/provider_settings.h"

enum class FalErrorKind : uint8_t { RequestError, SerializeError, Other, FalApiKeyError, FalBillingError };
constexpr auto words_of(FalErrorKind) {
  return words("RequestError", "SerializeError", "Other", "FalApiKeyError", "FalBillingError");
}

struct FalError {
  FalErrorKind kind;
  std::string message;  // fal's answer as it came, for all but the first two

  bool is_billing_error() const { return kind == FalErrorKind::FalBillingError; }
  bool names_its_cause() const { return is_billing_error() || kind == FalErrorKind::FalApiKeyError; }
  std::string display() const;
  std::string debug() const;
};

struct FalSubmission {
  std::optional<std::string> request_id;  // fal may accept a job without telling its id: nothing can find it then
  std::optional<std::string> gateway_request_id;
  std::optional<std::string> status_url, response_url;  // of a job without webhook
};

// One request, without a time limit and never repeated: hold no database connection meanwhile. Without a webhook_url
// the job is only queued.
Result<FalSubmission, FalError> submit_to_fal(const ProviderSettings& fal, const FalInput& input);
