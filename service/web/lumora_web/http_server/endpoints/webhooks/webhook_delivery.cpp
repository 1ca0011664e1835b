#include "service/web/lumora_web/http_server/endpoints/webhooks/webhook_delivery.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/runtime/client.h"
#include "lib/text/utf8.h"
#include "schema/database/mysql_queries/queries/debug_logs/debug_logs.h"
#include "service/web/lumora_web/state/server_state.h"

Result<WebhookDelivery, http::Response> WebhookDelivery::read(const Call& call, const WebhookSender& sender) {
  constexpr size_t largest_body = 262'144;
  // Providers disconnect early, and deliver again until the result is stored.
  runtime::ignore_disconnect();
  auto body = call.request.read_body(largest_body);
  if (!body) return fail(http::Response{.status = body.error().status(), .body = body.error().message});
  return WebhookDelivery(call, sender, *std::move(body));
}

void WebhookDelivery::page(std::string title, std::string description, const Error& error,
                           std::optional<std::string> id) const {
  call_.server.pager.enqueue_page({.title = std::move(title),
                                   .description = std::move(description),
                                   .error = error,
                                   .urgency = NotificationUrgency::High,
                                   .http_method = call_.request.method,
                                   .http_path = call_.request.path,
                                   .third_party_id = std::move(id)});
}

http::Response WebhookDelivery::unreadable(std::string_view failure, const Error& error,
                                           std::string description) const {
  page(fmt::format("{} webhook parse failure: {}", sender_.name, failure), std::move(description), error);
  return CommonWebError(error).error_response();
}

Result<void, http::Response> WebhookDelivery::check_encoding() const {
  if (!is_utf8(body_)) {
    Error error("invalid utf-8");
    log(LogLevel::Error, "{} webhook: could not decode request body to UTF-8: {}", sender_.name, error.display());
    return fail(
        unreadable("UTF-8 decode failed", error, fmt::format("{}Error: {}", sender_.alert_prefix, error.debug())));
  }
  log(LogLevel::Info, "Received {} webhook body: {}", sender_.name, body_);
  return {};
}

http::Response WebhookDelivery::unparsable(const Error& error) const {
  log(LogLevel::Error, "{} webhook: could not parse webhook payload: {}", sender_.name, error.display());
  return unreadable("JSON parse failed", error,
                    fmt::format("Error: {}\n\n{}Webhook JSON Payload: {}", error.debug(), sender_.alert_prefix, body_));
}

void WebhookDelivery::write_debug_log(Transactor db, const mysql_queries::ProviderJobDetails& job,
                                      DebugLogLevel level) const {
  if (!job.maybe_debug_log_event_token) return;
  auto inserted = mysql_queries::insert_debug_log(db, {.maybe_event_token = job.maybe_debug_log_event_token,
                                                       .debug_log_type = sender_.debug_log_type,
                                                       .maybe_log_level = level,
                                                       .maybe_creator_user_token = job.maybe_creator_user_token,
                                                       .message = body_});
  if (!inserted)
    log(LogLevel::Warn, "Failed to insert {} webhook debug log: {}", sender_.name_in_debug_log,
        inserted.error().display());
}

// Results don't share the address of their creator's own requests. Otherwise, the creator's uploads would delay them,
// or leave no room for them. The results of anonymous creators keep the sender as their user, because downloads for
// anonymous callers are rate-limited.
void WebhookDelivery::attribute_to_creator(const mysql_queries::ProviderJobDetails& job) const {
  auto& caller = runtime::task_values().caller;
  caller.address = fmt::format("{}, for {}", sender_.name, client_key_of_address(job.creator_ip_address));
  if (job.maybe_creator_user_token) caller.user = job.maybe_creator_user_token->text;
}

Result<void, CommonWebError> WebhookDelivery::handle_once(
    const mysql_queries::ProviderJobDetails& job,
    const std::function<Result<void, CommonWebError>(JobReservation&)>& handle) const {
  attribute_to_creator(job);
  JobReservation reservation(call_, job.job_token);
  auto outcome = reservation.begin_downloading();
  if (outcome) outcome = handle(reservation);
  if (outcome || !mysql_queries::job_has_result(call_.server.mysql, job.job_token).value_or(false)) return outcome;
  log(LogLevel::Info, "Job {} already has a result", job.job_token);
  return {};
}

JsonReply<SimpleGenericJsonSuccess> WebhookDelivery::answer(const std::string& id,
                                                            const Result<void, CommonWebError>& outcome) const {
  if (outcome) return SimpleGenericJsonSuccess{};
  const CommonWebError& error = outcome.error();
  if (error.status_code() == 500) {
    log(LogLevel::Error, "{} webhook error for {} {}: {}", sender_.name, sender_.id_name, id, error.display());
    page(fmt::format("{} webhook processing failed ({}: {})", sender_.name, sender_.id_name, id),
         fmt::format("{} webhook failed for {}: {}\n\nError: {}\n\nWebhook JSON Payload: {}", sender_.name,
                     sender_.id_name, id, error.debug(), body_),
         error.cause() ? *error.cause() : Error(error), id);
  }
  return error.error_response();
}
