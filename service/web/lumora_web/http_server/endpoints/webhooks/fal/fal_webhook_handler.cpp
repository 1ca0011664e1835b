// The webhook that fal calls at the end of each job.
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/endpoints/webhooks/fal/process_failure.h"
#include "service/web/lumora_web/http_server/endpoints/webhooks/fal/process_success.h"
#include "service/web/lumora_web/http_server/endpoints/webhooks/webhook_delivery.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::FalJobDetails;

static constexpr WebhookSender fal{"FAL", "request_id", "", DebugLogType::FalWebhook, "Fal"};

// Takes the connection by value, so that it returns to the pool before the results are downloaded, which takes a while.
static Result<FalJobDetails, CommonWebError> find_job(mysql::Connection connection, const RawWebhookPayload& payload,
                                                      const WebhookDelivery& delivery) {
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
  delivery.write_debug_log(connection, **job,
                           payload.status == RawWebhookStatus::Ok ? DebugLogLevel::Info : DebugLogLevel::Error);
  return **std::move(job);
}

static Result<void, CommonWebError> process(const ServerState& server, mysql::Connection connection,
                                            const RawWebhookPayload& payload, const WebhookDelivery& delivery) {
  auto contents = hydrate_webhook_contents(payload);
  if (auto* error = std::get_if<PayloadError>(&contents)) {
    log_warn("FAL webhook payload_error for request_id {}: {}", payload.request_id, error->message);
    return fail(CommonWebError::server_error_with_message("FAL payload_error: " + error->message));
  }
  auto job = TRY(find_job(std::move(connection), payload, delivery));
  return delivery.handle_once(job, [&](JobReservation& reservation) -> Result<void, CommonWebError> {
    if (auto* error = std::get_if<ErrorData>(&contents)) {
      TRY(handle_failed_fal_webhook(server.mysql, job, payload.error, *error));
      return {};
    }
    return handle_successful_fal_webhook(server, job, std::get<WebhookSuccessData>(contents), reservation);
  });
}

// Must succeed before anything in the request is trusted.
static Result<void, CommonWebError> verify_sender(const Call& call, const std::string& body) {
  auto is_signed = call.server.fal_webhook_keys.have_signed(call.request.headers, body);
  if (!is_signed) {
    log_error("FAL webhook: could not check its signature: {}", is_signed.error().display());
    return fail(CommonWebError(is_signed.error()));
  }
  if (!*is_signed) return fail(CommonWebError::NotAuthorized);
  return {};
}

static Result<JsonReply<SimpleGenericJsonSuccess>, CommonWebError> fal_webhook(Call& call, UnreadJson) {
  auto delivery = WebhookDelivery::read(call, fal);
  if (!delivery) return std::move(delivery).error();
  TRY(verify_sender(call, delivery->body()));
  delivery->hide(trim(call.server.openai_api_key));  // some models receive it, and an error may repeat their input
  auto payload = delivery->parse(parse_raw_webhook_payload);
  if (!payload) return std::move(payload).error();
  log_info("FAL webhook request_id: {} (status: {})", payload->request_id, payload->status);

  auto connection = TRY(call.server.mysql.acquire());
  return delivery->answer(payload->request_id, process(call.server, std::move(connection), *payload, *delivery));
}
http::Response fal_webhook_handler(Call& call) { return answer(call, fal_webhook); }
