// Downloads of models from URLs that users enter. A worker outside this system does the downloading.
#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/deprecated/http_server_common/request.h"
#include "lib/webrig_helpers/response_serializers.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/generic_download/generic_download_jobs.h"
#include "schema/database/mysql_queries/queries/public_event_feed/public_event_feed.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/validations/texts.h"
#include "service/web/lumora_web/http_server/web_utils/redis_texts.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

// A CommonWebError that is written with the error names that the clients of these endpoints expect.
struct GenericDownloadError {
  CommonWebError error;

  // Converts implicitly, so that TRY and fail can pass on the errors of guards, validators and
  // queries as they are. The constraint limits this to types that convert to CommonWebError.
  template <std::convertible_to<CommonWebError> E>
  GenericDownloadError(E&& from) : error(std::forward<E>(from)) {}
  // Picks the name by status code alone. Only a 400 carries its message, as in {"BadInput":"title
  // is too short"}; a 401 is just the string "MustBeLoggedIn". Any status without a case is
  // reported as a 500, so its details do not reach the client.
  NamedError named() const {
    switch (error.status_code()) {
      case 400: return {400, "BadInput", error.message()};
      case 401: return {401, "MustBeLoggedIn"};
      case 404: return {404, "NotFoundError"};
      case 429: return {429, "RateLimited"};
      default: return {500, "ServerError"};
    }
  }
  // The original error goes along for the log because the name sent to the client no longer tells
  // the cause.
  http::Response error_response() const { return with_logged_cause(named().error_response(), error); }
};

struct EnqueueGenericDownloadRequest {
  std::string idempotency_token, title, download_url;
  GenericDownloadType generic_download_type;
  // Counts as public when left out.
  std::optional<Visibility> creator_set_visibility;
};

struct EnqueueGenericDownloadSuccessResponse {
  bool success = true;
  DownloadJobToken job_token;
};

// Returns the job that an earlier request created with the same idempotency token, because the client may have lost
// that response. Fails if another user has used the token.
Result<DownloadJobToken, CommonWebError> find_earlier_job(const mysql::Pool& mysql,
                                                          const mysql_queries::NewGenericDownloadJob& job) {
  // The search includes the creator, so a token used by somebody else finds nothing and leads to
  // the error below instead of revealing that user's job.
  auto earlier = TRY(mysql_queries::find_generic_download_job_by_idempotency_token(mysql, job.creator_user_token,
                                                                                   job.uuid_idempotency_token));
  if (earlier) return *std::move(earlier);
  return fail(CommonWebError::bad_input("Duplicate idempotency token"));
}

// Stores a job and returns its token without waiting for the download. A repeated request from the
// same user gets the first job's token, so clients can retry after a lost response.
Result<EnqueueGenericDownloadSuccessResponse, GenericDownloadError> enqueue_generic_download(
    Call& call, EnqueueGenericDownloadRequest request) {
  const ServerState& server = call.server;
  // Comes before the session check so that signed-out requests count towards the limit too. Once
  // it is used up, they get 429 rather than 401.
  TRY(server.rate_limiters.model_upload.rate_limit_request(call.request));
  auto user = TRY(require_user_session_even_if_banned(call));
  // Title and URL are trimmed before they are validated, so the checks see exactly what will be
  // stored. For example, "  ab  " is judged as "ab" and refused as too short.
  mysql_queries::NewGenericDownloadJob job{
      .uuid_idempotency_token = std::move(request.idempotency_token),
      .download_type = request.generic_download_type,
      .download_url = std::string(trim(request.download_url)),
      .title = std::string(trim(request.title)),
      .creator_user_token = user.user_token,
      .creator_ip_address = get_request_ip(call.request),
      .creator_set_visibility = request.creator_set_visibility.value_or(Visibility::Public)};
  // The order of these checks decides which error a client sees when several fields are bad: first
  // the idempotency token, then the title, then the URL.
  TRY(validate_idempotency_token_format(job.uuid_idempotency_token));
  TRY(validate_model_title(job.title));
  TRY(validate_model_download_url(job.download_url));

  // Inserts without looking for an earlier job first. The database reports a duplicate, so two
  // simultaneous requests with one token cannot both slip past a prior check.
  auto inserted = mysql_queries::insert_generic_download_job(server.mysql, job);
  // Returns before the event is published, so a retry does not announce the job a second time. The
  // token made for this attempt is dropped in favour of the earlier job's.
  if (!inserted && inserted.error().is_idempotency_duplicate())
    return EnqueueGenericDownloadSuccessResponse{.job_token = TRY(find_earlier_job(server.mysql, job))};
  // The numeric id is used just for the log; the client is given the token.
  auto id = TRY(mysql_queries::log_failure(
      LogLevel::Warn, "New generic download creation DB error: error inserting new generic download job",
      std::move(inserted)));
  log_info("new generic download job id: {}, token: {}", id, job.token);
  auto published =
      mysql_queries::publish_firehose_event(server.mysql, {.event_type = FirehoseEventType::GenericDownloadStarted,
                                                           .maybe_target_user_token = user.user_token.text,
                                                           .maybe_created_entity_token = job.token.text});
  // The job is already stored, so a failed event is logged and the request still succeeds.
  if (!published) log_warn("error publishing event: {}", published.error().display());
  return EnqueueGenericDownloadSuccessResponse{.job_token = job.token};
}

struct GetGenericDownloadJobStatusForResponse {
  DownloadJobToken job_token;
  std::string status;
  // Comes from Redis, unlike the other fields, which come from the job's row.
  std::optional<std::string> maybe_extra_status_description;
  uint8_t attempt_count;
  std::optional<std::string> maybe_downloaded_entity_type, maybe_downloaded_entity_token;
  DateTime created_at, updated_at;
};

struct GetGenericDownloadJobStatusSuccessResponse {
  bool success = true;
  GetGenericDownloadJobStatusForResponse state;
};

// Needs no session: anyone who knows the job's token may read its status.
Result<GetGenericDownloadJobStatusSuccessResponse, GenericDownloadError> get_generic_download_job_status(
    Call& call, PathToken<DownloadJobToken> token) {
  auto job = TRY(mysql_queries::get_generic_download_job_status(call.server.mysql, token));
  // The query itself worked but matched no row, which is a 404 and not a server error.
  if (!job) {
    log_warn("job record not found");
    return fail(CommonWebError::NotFound);
  }
  // A missing key gives null in the reply, but a failed read from Redis fails the whole request,
  // even though the row was found.
  auto extra_status =
      TRY(read_extra_status(call.server.redis, RedisKeys::generic_download_extra_status_info(job->job_token.text)));
  return GetGenericDownloadJobStatusSuccessResponse{
      .state = {.job_token = job->job_token,
                .status = job->status,
                .maybe_extra_status_description = std::move(extra_status),
                .attempt_count = static_cast<uint8_t>(job->attempt_count),
                .maybe_downloaded_entity_type = job->maybe_downloaded_entity_type,
                .maybe_downloaded_entity_token = job->maybe_downloaded_entity_token,
                .created_at = job->created_at,
                .updated_at = job->updated_at}};
}

}  // namespace

http::Response enqueue_generic_download_handler(Call& call) { return answer(call, enqueue_generic_download); }
http::Response get_generic_download_job_status_handler(Call& call) {
  return answer(call, get_generic_download_job_status);
}
