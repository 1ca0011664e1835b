#pragma once
// Submits jobs to fal's queue. The result of a job is sent to the webhook.
#include "api_clients/api_call.h"
#include "api_clients/fal_client/fal_input.h"
#include "api_clients/provider_settings.h"

enum class FalErrorKind : uint8_t { RequestError, SerializeError, Other, FalApiKeyError, FalBillingError };
constexpr auto words_of(FalErrorKind) {
  return words("RequestError", "SerializeError", "Other", "FalApiKeyError", "FalBillingError");
}

struct FalError {
  FalErrorKind kind;
  // The body of fal's error response, with our secrets removed, or our own message if there was no such response.
  std::string message;

  bool is_billing_error() const { return kind == FalErrorKind::FalBillingError; }
  bool names_its_cause() const { return is_billing_error() || kind == FalErrorKind::FalApiKeyError; }
  std::string display() const;
  std::string debug() const;
};

struct FalSubmission {
  // Absent if fal accepted the job but returned no id. Such a job can't be found again.
  std::optional<std::string> request_id;
  std::optional<std::string> gateway_request_id;
  std::optional<std::string> status_url, response_url;  // only for a job without a webhook
};

// Submits a job. This may take minutes, so hold no database connection meanwhile. The request is never repeated.
// Without a `webhook_url`, fal only queues the job and reports no result.
Result<FalSubmission, FalError> submit_to_fal(const ProviderSettings& fal, const FalInput& input,
                                              std::chrono::milliseconds timeout = order_timeout);
