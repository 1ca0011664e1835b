#include "schema/database/mysql_queries/queries/generic_inference/insert_jobs.h"

#include "lib/text/text.h"

namespace mysql_queries {

Result<uint64_t, DatabaseQueryError> insert_full_generic_inference_job_record(
    Transactor db, InsertFullGenericInferenceJobRecordArgs job) {
  if (job.maybe_routing_tag) job.maybe_routing_tag = truncate_bytes(trim(*job.maybe_routing_tag), 64);
  if (job.failure_reason) job.failure_reason = truncate_bytes(*job.failure_reason, 255);
  return TRY(db.insert("generic_inference_jobs", job)).last_insert_id;
}

Result<InsertedJob, DatabaseQueryError> insert_generic_inference_job(Transactor db,
                                                                     InsertFullGenericInferenceJobRecordArgs job) {
  job.token = InferenceJobToken::generate();
  uint64_t id = TRY(insert_full_generic_inference_job_record(db, job));
  return InsertedJob{std::move(job.token), id};
}

}  // namespace mysql_queries
