/*
 * Posts a job to fal's queue and turns the answer into a FalSubmission or a FalError.
 * submit_to_fal() first builds the body and the address, so bad input or a bad URL fails before
 * anything is sent. It then makes a single request and reads a successful answer in one of two
 * forms, depending on whether a webhook is set. Error kinds come partly from the step that failed
 * and partly from the words in fal's answer.
 */
#include "api_clients/fal_client/fal_client.h"

#include "lib/http_client/http_client.h"
#include "lib/log/log.h"
#include "lib/text/text.h"
#include "lib/text/utf8.h"
#include "lib/url_utils/url.h"

namespace {

struct WebhookResponse {
  std::optional<std::string> status, request_id, gateway_request_id;
};

// Unlike in WebhookResponse, the fields aren't optional, so an answer that lacks one of them can't
// be read.
struct QueueResponse {
  std::string request_id, response_url, status_url, cancel_url;
};

std::unexpected<FalError> request_error(std::string message) {
  return fail(FalError{FalErrorKind::RequestError, std::move(message)});
}

// The order matters: a text that mentions both an unknown key and billing counts as a billing
// error. The search is case-sensitive, so "Balance" alone gives Other.
FalErrorKind classify_answer(std::string_view answer) {
  auto says = [&](std::string_view words) { return answer.contains(words); };
  if (says("billing") || says("balance")) return FalErrorKind::FalBillingError;
  if (says("Invalid Key Authorization header format") || says("No user found for Key ID and Secret"))
    return FalErrorKind::FalApiKeyError;
  return FalErrorKind::Other;
}

void log_address(std::string_view address) {
  constexpr std::string_view target = "fal_client::requests::core_api::fal_request";  // log filters refer to this name
  if (!logging::is_enabled(LogLevel::Info, target)) return;
  logging::write(LogLevel::Info, target, fmt::format("Sending request to FAL queue webhook: {}", address));
}

// Returns the URL to which the job is posted. It contains the webhook to which fal will report the result.
Result<std::string, FalError> queue_address(const ProviderSettings& fal, const FalModel& model) {
  auto address = fmt::format("{}/{}", fal.base_url, model.endpoint_id);
  if (!fal.webhook_url) return address;
  auto webhook = Url::parse(*fal.webhook_url);
  if (!webhook) return request_error("invalid webhook url: " + webhook.error().message);
  auto queue = Url::parse(address);
  if (!queue) return fail(FalError{FalErrorKind::Other, "invalid fal queue url: " + queue.error().message});
  // The webhook's own ?, & and = must be escaped, or they would split fal's query: ?a=1&b=2
  // becomes %3Fa%3D1%26b%3D2.
  address += "?fal_webhook=" + http::percent_encode(webhook->text);
  log_address(address);
  return address;
}

}  // namespace

// For "Balance" with kind Other this gives FalError(Other("Balance")); a key or billing error goes
// without the outer FalError.
std::string FalError::debug() const {
  auto text = fmt::format("{}({})", kind, quoted_in_full(message));
  return names_its_cause() ? text : fmt::format("FalError({})", text);
}

std::string FalError::display() const {
  if (names_its_cause()) return fmt::format("FalErrorPlus::{}: {}", kind, message);
  return fmt::format("FalErrorPlus::FalError: {}({})", kind, quoted_in_full(message));
}

Result<FalSubmission, FalError> submit_to_fal(const ProviderSettings& fal, const FalInput& input,
                                              std::chrono::milliseconds timeout) {
  auto body = input.body();
  if (!body) return fail(FalError{FalErrorKind::SerializeError, body.error().message()});
  auto url = TRY(queue_address(fal, input.model()));
  auto answer = http::fetch({.method = "POST",
                             .url = std::move(url),
                             .headers = {{"Authorization", "Key " + fal.api_key}, {"Content-Type", "application/json"}},
                             .body = *std::move(body),
                             .connect_timeout = {},
                             .timeout = timeout,
                             .idle_timeout = {},
                             .redirects = 0});
  if (!answer) return request_error(answer.error().message);
  // Any other status is an error, even 202 with a request_id. Redirects aren't followed, so a 302
  // ends here too.
  if (answer->status != 200) {
    auto text = input.without_secrets(to_valid_utf8(answer->body));  // some error responses repeat the input
    return fail(FalError{classify_answer(text), text});
  }
  if (!fal.webhook_url) {
    auto queued = json::read<QueueResponse>(answer->body);
    if (!queued) return fail(FalError{FalErrorKind::SerializeError, queued.error().display()});
    return FalSubmission{
        .request_id = queued->request_id, .status_url = queued->status_url, .response_url = queued->response_url};
  }
  auto accepted = json::read<WebhookResponse>(answer->body);
  if (!accepted) return request_error(accepted.error().display());
  // An empty id is treated as absent, so callers needn't check for both.
  return FalSubmission{.request_id = trim_or_empty(accepted->request_id),
                       .gateway_request_id = accepted->gateway_request_id};
}
