/*
 * Reports how many jobs are pending, through a cache that all requests share. A fresh copy is used
 * first, then a count from the database, then an expired copy; only without any of these does the
 * caller get a 500. A feature flag bypasses both cache and database and answers with a fixed
 * number and status 429.
 */
#include "lib/easyenv/env.h"
#include "lib/log/log.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/endpoints/jobs/cached_queue_length.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::InferenceQueueLengthResult;

Result<InferenceQueueLengthResult, DatabaseError> cached_queue_length(const QueueLengthCache& cache, Transactor db) {
  if (auto fresh = cache.grab_copy_without_bump_if_unexpired()) return *fresh;
  auto counted = mysql_queries::get_pending_inference_job_count(db);
  if (counted) {
    cache.store_copy(*counted);
    return counted;
  }
  log_error("error querying database / inserting into cache: {}", counted.error().display());
  // With a lifetime of 30 seconds, a failing database is thus asked about once in 30 seconds, not
  // on each poll.
  if (auto old = cache.grab_even_expired_and_bump()) return *old;
  // Reached with an error if nothing was ever stored, for example when the first count after the
  // start fails.
  return counted;
}

namespace {

struct GetPendingInferenceJobCountSuccessResponse {
  bool success = true;
  uint64_t pending_job_count;
  // Stored along with the count, so answers from the same cache entry repeat the same time.
  DateTime cache_time;
  uint64_t refresh_interval_millis;
};

using Reply = JsonReply<GetPendingInferenceJobCountSuccessResponse>;

Reply queue_length_response(const ServerState& server, const InferenceQueueLengthResult& queue, int status = 200) {
  auto interval = server.feature_flags.frontend_pending_inference_refresh_interval_millis;
  return Reply({.pending_job_count = queue.pending_job_count,
                .cache_time = queue.present_time,
                .refresh_interval_millis = interval},
               status);
}

Result<Reply, CommonWebError> get_pending_inference_job_count(Call& call) {
  const ServerState& server = call.server;
  // The body keeps the shape of a success, so that clients still find the refresh interval in it.
  // The empty time is written as 1970-01-01T00:00:00Z.
  if (server.feature_flags.disable_inference_queue_length_endpoint)
    return queue_length_response(server, {.pending_job_count = 10'000, .present_time = {}}, 429);

  // Created by the first request that gets here, so the environment variable is read once per
  // process.
  static const auto cache = QueueLengthCache::create_with_duration(
      get_env_duration_seconds_or_default("INFERENCE_QUEUE_LENGTH_CACHE_TTL_SECONDS", std::chrono::seconds(30)));
  auto queue = cached_queue_length(cache, server.mysql);
  if (queue) return queue_length_response(server, *queue);
  log_error("error querying database and subsequently reading cache: {}", queue.error().display());
  return to_simple_json_error("server error", 500);
}

}  // namespace

http::Response get_pending_inference_job_count_handler(Call& call) {
  return answer(call, get_pending_inference_job_count);
}
