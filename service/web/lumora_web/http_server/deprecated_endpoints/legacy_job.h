#pragma once
// The older kinds of jobs cost nothing and are done by workers outside this system. To order one is to write its row:
//
//   auto job = TRY(begin_legacy_job(call, face_animation, request.uuid_idempotency_token, visibility));
//   ... the endpoint's own checks, and its own columns of job.row ...
//   return TRY(enqueue_legacy_job(call, job, arguments));
#include "schema/database/mysql_queries/queries/generic_inference/insert_jobs.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/rate_limiter/redis_rate_limiter.h"
#include "service/web/lumora_web/state/premium_plans.h"

// Banned users are refused in any case. Operators may keep the last two to those who were let in.
enum class LegacyJobAccess : uint8_t { Anybody, SignedIn, Studio, VideoStyleTransfer };

struct LegacyJobKind {
  LegacyJobAccess access = LegacyJobAccess::Anybody;
  RedisRateLimiter RedisRateLimiters::*limiter_of_users = &RedisRateLimiters::logged_in;
  // Before the endpoint's own checks. Otherwise it may be any text, and is spent when the job's row is written.
  bool spends_idempotency_token_first = false;

  InferenceJobType job_type;
  InferenceCategory inference_category;
  mysql_queries::InferenceCategoryAbbreviated category_of_arguments;
  std::optional<InferenceModelType> model_type = {};
  std::optional<InferenceJobProductCategory> product_category = {};
  std::variant<bool, bool Plan::*> requires_keepalive = false;  // for everybody, or as the caller's plan says
  std::string_view announcement = {};                           // logged before the row is written
};

struct LegacyJob {
  const LegacyJobKind& kind;
  Plan plan;
  bool by_moderator;
  mysql_queries::InsertFullGenericInferenceJobRecordArgs row;  // with what follows from the kind and the caller
};

// Lets the caller in and counts the request. Without a visibility the job gets the one that its user prefers.
Result<LegacyJob, CommonWebError> begin_legacy_job(const Call& call, const LegacyJobKind& kind,
                                                   const std::string& uuid_idempotency_token,
                                                   std::optional<Visibility> visibility);

struct EnqueueLegacyJobSuccessResponse {
  bool success = true;
  InferenceJobToken inference_job_token;
};
Result<EnqueueLegacyJobSuccessResponse, CommonWebError> enqueue_legacy_job(
    const Call& call, const LegacyJob& job, std::optional<mysql_queries::PolymorphicInferenceArgs> arguments);

// Endpoints differ in the body with which they refuse.
template <class E>
using Enqueued = Result<EnqueueLegacyJobSuccessResponse, E>;
