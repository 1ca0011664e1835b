// The webhook that Beeble calls at the end of each video edit.
#include "api_clients/beeble_client/beeble_client.h"
#include "lib/hashing/hashing.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/generic_inference/mark_jobs.h"
#include "service/web/lumora_web/http_server/endpoints/webhooks/provider_results/store_result.h"
#include "service/web/lumora_web/http_server/endpoints/webhooks/webhook_delivery.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::BeebleJobDetails;
using mysql_queries::log_failure;

static constexpr WebhookSender beeble{"Beeble", "job_id", "Beeble ", DebugLogType::BeebleWebhook};

// Reads the secret from the query of the request with the same function that reads it from the
// configured URL. The empty case must be refused first, because a request without a secret would
// otherwise match a missing configuration.
static bool comes_from_beeble(const http::Request& request, const std::string& secret) {
  if (secret.empty()) {
    log_error(
        "Rejected a webhook from Beeble: BEEBLE_WEBHOOK_URL must end in ?secret= and 16 or more letters and digits");
    return false;
  }
  // Comparing digests takes a time that reveals nothing about the secret.
  if (sha256_hash_bytes(secret) == sha256_hash_bytes(beeble_webhook_secret("?" + request.query))) return true;
  log_warn("Rejected a webhook from Beeble: the secret in its URL is missing or wrong");
  return false;
}

// A failed query and an unknown id are kept apart: the first is logged as an error and passed on,
// the second becomes NotFound.
static Result<BeebleJobDetails, CommonWebError> find_job(Transactor db, const std::string& id) {
  auto job = TRY(log_failure(LogLevel::Error, "Error querying job record for Beeble job_id " + id,
                             mysql_queries::get_inference_job_by_beeble_id(db, id)));
  if (!job) {
    log_warn("Could not find job record by Beeble job_id: {}", id);
    return fail(CommonWebError::NotFound);
  }
  log_info("Beeble webhook job record for job_id {}: {}", id, debug(*job));
  return *std::move(job);
}

// Stores two texts: a detailed one with the Beeble id and the error as it was received, and a
// plain reason that falls back to "Unknown Beeble error" if the payload has none.
static Result<void, CommonWebError> record_failure(Transactor db, const BeebleJobDetails& job,
                                                   const BeebleWebhookPayload& payload) {
  auto reason = payload.error.value_or("Unknown Beeble error");
  log_info("Marking job {} as failed for Beeble job_id {}. Reason: {}", job.job_token, payload.id, reason);
  auto marked = mysql_queries::mark_job_failed_by_token(
      db, job.job_token, fmt::format("Beeble job_id={}, error={}", payload.id, debug(payload.error)), reason,
      FrontendFailureCategory::GenerationFailed);
  TRY(log_failure(LogLevel::Error,
                  fmt::format("Error marking job {} as failed for Beeble job_id {}", job.job_token, payload.id),
                  marked));
  log_info("Job {} marked as failed for Beeble job_id {}.", job.job_token, payload.id);
  return {};
}

// Both the render and the alpha video are downloaded and stored as this kind.
static constexpr ResultKind edited_video{
    .word = "video", .media_class = MediaFileClass::Video, .measures = Measures::Video, .maker = "Beeble"};

// Starts the download only if the reservation agrees, and otherwise returns its refusal in place
// of a file.
static Download download_video(const BeebleJobDetails& job, JobReservation& reservation, std::string_view label,
                               const std::string& url) {
  TRY(reservation.begin_downloading());
  log_info("Downloading Beeble {} video from {} for job_id {}", label, url, job.external_third_party_id);
  return download_result(edited_video, {url});
}

// Accepts a failed download too and returns its error, so callers can pass one on unchecked. The
// reservation is asked again only once the file has arrived.
static Result<MediaFileToken, CommonWebError> store_video(const ServerState& server, const BeebleJobDetails& job,
                                                          JobReservation& reservation, Download download) {
  auto downloaded = TRY(std::move(download));
  TRY(reservation.begin_storing());
  auto row = result_row(job);
  row.origin_product_category = MediaFileOriginProductCategory::VideoEdit;
  return store_result(server, edited_video, std::move(downloaded), std::move(row));
}

// Downloads both videos before it stores either. The render is required and any failure with it
// ends the attempt, whereas a failure with the alpha video is only logged. The job is marked as
// done last, so it can't be done without a stored render.
static Result<void, CommonWebError> record_success(const ServerState& server, const BeebleJobDetails& job,
                                                   const BeebleWebhookPayload& payload, JobReservation& reservation) {
  const auto& [id, output] = std::tie(payload.id, payload.output);
  if (!output || !output->render) {
    std::string_view missing = output ? "render URL" : "output";
    log_warn("Beeble webhook completed but no {} for job_id {}", missing, id);
    return fail(
        CommonWebError::server_error_with_message(fmt::format("Beeble webhook completed but {} is missing", missing)));
  }
  auto download = [&](std::string_view label, const std::string& url) {
    return download_video(job, reservation, label, url);
  };
  auto store = [&](Download video) { return store_video(server, job, reservation, std::move(video)); };
  // A failure returns here, before the alpha download begins.
  auto render_download = TRY(download("render", *output->render));
  // The result may be empty, hold a file or hold an error. Empty means that the payload has no
  // alpha video, and an error stays inside until the render has been stored.
  auto alpha_download = output->alpha.transform([&](auto& url) { return download("alpha", url); });
  auto render = TRY(store(std::move(render_download)));
  log_info("Render video uploaded with token {} for job_id {}", render, id);
  if (alpha_download) {
    auto alpha = store(*std::move(alpha_download));
    // Tries again, because the job ends now and Beeble won't deliver the video again. There may be room for it now that
    // the other one is no longer in the temporary folder.
    if (!alpha) alpha = store(download("alpha", *output->alpha));
    if (alpha) log_info("Alpha video uploaded with token {} for job_id {}", *alpha, id);
    else log_warn("Failed to process alpha video for job_id {}: {}", id, alpha.error().display());
  }
  TRY(reservation.begin_storing());  // fails if another delivery has stored everything meanwhile
  // Only the render's token is recorded with the job. That of the alpha video appears in the log
  // alone.
  TRY(log_failure(
      LogLevel::Warn, "Error marking job as successfully done for job_id " + id,
      mysql_queries::mark_fal_generic_inference_job_successfully_done(server.mysql, job.job_token, render, {})));
  log_info("Job {} marked as successfully done for Beeble job_id {}", job.job_token, id);
  return {};
}

// A status other than Completed or Failed returns an error and leaves the job unmarked.
static Result<void, CommonWebError> process(const ServerState& server, const BeebleJobDetails& job,
                                            const BeebleWebhookPayload& payload, JobReservation& reservation) {
  if (payload.status == BeebleWebhookStatus::Completed) return record_success(server, job, payload, reservation);
  if (payload.status == BeebleWebhookStatus::Failed) return record_failure(server.mysql, job, payload);
  auto message = "Beeble webhook received unknown status for job_id " + payload.id;
  log_warn("{}", message);
  return fail(CommonWebError::server_error_with_message(message));
}

// The order matters here: the secret is checked before the delivery is read, and the job must be
// found before the work on it can be reserved.
static Result<JsonReply<SimpleGenericJsonSuccess>, CommonWebError> beeble_webhook(Call& call, UnreadJson) {
  auto secret = beeble_webhook_secret(call.server.beeble.webhook_url.value_or(""));
  if (!comes_from_beeble(call.request, secret)) return fail(CommonWebError::NotAuthorized);
  auto delivery = WebhookDelivery::read(call, beeble);
  if (!delivery) return std::move(delivery).error();
  delivery->hide(secret);  // the payload may repeat the URL of this webhook
  auto payload = delivery->parse(parse_beeble_webhook);
  if (!payload) return std::move(payload).error();
  log_info("Beeble webhook job_id: {} (status: {})", payload->id, debug(payload->status));

  auto job = TRY(find_job(call.server.mysql, payload->id));
  // Written before the job is handled, so the delivery is on record even if the handling fails.
  // The secret has been hidden by then.
  delivery->write_debug_log(call.server.mysql, job, DebugLogLevel::Info);
  // Passes the work as a callback that gets the reservation, which process hands down so that each
  // download and each storing step can ask it for permission.
  auto outcome = delivery->handle_once(
      job, [&](JobReservation& reservation) { return process(call.server, job, *payload, reservation); });
  return delivery->answer(payload->id, outcome);
}
http::Response beeble_webhook_handler(Call& call) { return answer(call, beeble_webhook); }
