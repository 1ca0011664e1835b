#pragma once
// The older kinds of jobs cost nothing, and workers outside this repository process them. An endpoint only inserts the
// job's row:
//
//   auto job = TRY(begin_legacy_job(call, face_animation, request.uuid_idempotency_token, visibility));
//   ... the endpoint's own checks, and its own columns of job.row ...
//   return TRY(enqueue_legacy_job(call, job, arguments));
#include "schema/database/mysql_queries/queries/generic_inference/insert_jobs.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/rate_limiter/redis_rate_limiter.h"
#include "service/web/lumora_web/state/premium_plans.h"

// The callers who may order a job. Banned users never may. Operators can restrict the last two to users who were given
// access.
enum class LegacyJobAccess : uint8_t { Anyone, SignedIn, Studio, VideoStyleTransfer };

struct LegacyJobKind {
  LegacyJobAccess access = LegacyJobAccess::Anyone;
  RedisRateLimiter RedisRateLimiters::* limiter_of_users = &RedisRateLimiters::logged_in;
  // If true, the idempotency token must have the usual format and is spent before the endpoint's own checks. Otherwise,
  // it may be any text and is spent when the job's row is inserted.
  bool spends_idempotency_token_first = false;

  InferenceJobType job_type;
  InferenceCategory inference_category;
  mysql_queries::InferenceCategoryAbbreviated category_of_arguments;
  std::optional<InferenceModelType> model_type = {};
  std::optional<InferenceJobProductCategory> product_category = {};
  std::variant<bool, bool Plan::*> requires_keepalive = false;  // for all callers, or depending on their plan
  std::string_view announcement = {};                           // logged before the row is inserted
};

struct LegacyJob {
  const LegacyJobKind& kind;
  Plan plan;
  bool by_moderator;
  // The job's row. The columns that follow from the kind and the caller are already set.
  mysql_queries::InsertFullGenericInferenceJobRecordArgs row;
};

// Checks whether the caller may order the job, and applies the rate limit. If there is no visibility, the job gets the
// one that the user prefers.
Result<LegacyJob, CommonWebError> begin_legacy_job(const Call& call, const LegacyJobKind& kind,
                                                   const std::string& uuid_idempotency_token,
                                                   std::optional<Visibility> visibility);

struct EnqueueLegacyJobSuccessResponse {
  bool success = true;
  InferenceJobToken inference_job_token;
};
Result<EnqueueLegacyJobSuccessResponse, CommonWebError> enqueue_legacy_job(
    const Call& call, const LegacyJob& job, std::optional<mysql_queries::PolymorphicInferenceArgs> arguments);

// The endpoints have different error types, because the bodies of their error responses differ.
template <class E>
using Enqueued = Result<EnqueueLegacyJobSuccessResponse, E>;
