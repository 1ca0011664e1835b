// fal delivers the end of every job here, and gets its answer when all of it is stored. It delivers again after any
// answer but a success: a 404, for one, when it was faster than the endpoint that writes the job's row.
#include "lib/log/log.h"
#include "lib/text/utf8.h"
#include "schema/database/mysql_queries/queries/debug_logs/debug_logs.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/endpoints/webhooks/fal/process_failure.h"
#include "service/web/lumora_web/http_server/endpoints/webhooks/fal/process_success.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::FalJobDetails;

static constexpr size_t largest_body = 262'144;

static void page(const Call& call, std::string title, std::string description, const Error& error,
                 std::optional<std::string> request_id = std::nullopt) {
  call.server.pager.enqueue_page({.title = std::move(title),
                                  .description = std::move(description),
                                  .error = error,
                                  .urgency = NotificationUrgency::High,
                                  .http_method = call.request.method,
                                  .http_path = call.request.path,
                                  .third_party_id = std::move(request_id)});
}

static http::Response unreadable(const Call& call, std::string_view failure, const Error& error,
                                 std::string_view payload) {
  page(call, fmt::format("FAL webhook parse failure: {}", failure), fmt::format("Error: {}{}", error.debug(), payload),
       error);
  return CommonWebError(error).error_response();
}

static void log_delivery(Transactor db, const FalJobDetails& job, RawWebhookStatus status, const std::string& body) {
  if (!job.maybe_debug_log_event_token) return;
  auto inserted = mysql_queries::insert_debug_log(
      db, {.maybe_event_token = job.maybe_debug_log_event_token,
           .debug_log_type = DebugLogType::FalWebhook,
           .maybe_log_level = status == RawWebhookStatus::Ok ? DebugLogLevel::Info : DebugLogLevel::Error,
           .maybe_creator_user_token = job.maybe_creator_user_token,
           .message = body});
  if (!inserted) log_warn("Failed to insert Fal webhook debug log: {}", inserted.error().display());
}

// The connection goes back to the pool at the end: the downloads that follow take their time.
static Result<FalJobDetails, CommonWebError> find_job(mysql::Connection connection, const RawWebhookPayload& payload,
                                                      const std::string& body) {
  const auto& request_id = payload.request_id;
  auto job = mysql_queries::get_inference_job_by_fal_id(connection, request_id);
  if (!job) {
    log_error("Error querying job record for request_id {}: {}", request_id, job.error().display());
    return fail(CommonWebError(job.error()));
  }
  if (!*job) {
    log_warn("Could not find job record by fal request_id: {}", request_id);
    return fail(CommonWebError::NotFound);
  }
  log_delivery(connection, **job, payload.status, body);
  return **std::move(job);
}

static Result<void, CommonWebError> process(const ServerState& server, mysql::Connection connection,
                                            const RawWebhookPayload& payload, const std::string& body) {
  auto contents = hydrate_webhook_contents(payload);
  if (auto* error = std::get_if<PayloadError>(&contents)) {
    log_warn("FAL webhook payload_error for request_id {}: {}", payload.request_id, error->message);
    return fail(CommonWebError::server_error_with_message("FAL payload_error: " + error->message));
  }
  auto job = TRY(find_job(std::move(connection), payload, body));
  if (auto* error = std::get_if<ErrorData>(&contents)) {
    TRY(handle_failed_fal_webhook(server.mysql, job, payload.error, *error));
    return {};
  }
  return handle_successful_fal_webhook(server, job, std::get<WebhookSuccessData>(contents));
}

// Nothing of the request counts before fal's signature does.
static Result<std::string, http::Response> signed_body(const Call& call) {
  auto body = call.request.read_body(largest_body);
  if (!body) return fail(http::Response{.status = body.error().status(), .body = body.error().message});
  auto is_signed = call.server.fal_webhook_keys.have_signed(call.request.headers, *body);
  if (!is_signed) {
    log_error("FAL webhook: could not check its signature: {}", is_signed.error().display());
    return fail(CommonWebError(is_signed.error()).error_response());
  }
  if (*is_signed) return *std::move(body);
  log_warn("FAL webhook refused: fal has not signed it");
  return fail(CommonWebError(CommonWebError::NotAuthorized).error_response());
}

http::Response fal_webhook_handler(Call& call) {
  auto read = signed_body(call);
  if (!read) return std::move(read).error();
  const std::string& body = *read;
  if (!is_utf8(body)) {
    Error error("invalid utf-8");
    log_error("FAL webhook: could not decode request body to UTF-8: {}", error.display());
    return unreadable(call, "UTF-8 decode failed", error, "");
  }
  log_info("Received FAL webhook body: {}", body);
  auto payload = parse_raw_webhook_payload(body);
  if (!payload) {
    log_error("FAL webhook: could not parse webhook payload: {}", payload.error().display());
    return unreadable(call, "JSON parse failed", payload.error(), "\n\nWebhook JSON Payload: " + body);
  }
  const auto& request_id = payload->request_id;
  log_info("FAL webhook request_id: {} (status: {})", request_id, payload->status);

  auto connection = call.server.mysql.acquire();
  if (!connection) return CommonWebError(connection.error()).error_response();
  auto done = process(call.server, *std::move(connection), *payload, body);
  if (done) return simple_json_success();
  const CommonWebError& error = done.error();
  if (error.status_code() == 500) {
    log_error("FAL webhook error for request_id {}: {}", request_id, error.display());
    page(call, fmt::format("FAL webhook processing failed (request_id: {})", request_id),
         fmt::format("FAL webhook failed for request_id: {}\n\nError: {}\n\nWebhook JSON Payload: {}", request_id,
                     error.debug(), body),
         error.cause() ? *error.cause() : Error(error), request_id);
  }
  return error.error_response();
}
