#include "schema/database/mysql_queries/queries/generic_inference/reserve_jobs.h"

using namespace std::chrono_literals;

namespace mysql_queries {

namespace {

constexpr auto for_downloading = 15s, for_storing = 60s;

struct CurrentReservation {
  bool job_has_result;
  std::optional<DateTime> retry_at;
  DateTime time;  // by the database's clock, because those of the servers may differ

  bool keeps_out(DeliveryStep step) const {
    // A delivery that is storing extends its reservation long before only this much of it is left.
    auto replaceable = step == DeliveryStep::Storing ? for_downloading : 0s;
    // A later time is not a reservation. The clock may have been set back a little since the reservation was made.
    constexpr auto longest = 2 * for_storing;
    return retry_at && *retry_at > time + replaceable && *retry_at <= time + longest;
  }
};

}  // namespace

Result<ReservationAttempt, DatabaseError> try_to_reserve_job(Transactor db, const InferenceJobToken& job,
                                                             DeliveryStep step,
                                                             const std::optional<DateTime>& own_end) {
  auto current = TRY(db.fetch_one<CurrentReservation>(R"(
      SELECT status = 'complete_success' AS job_has_result, retry_at, NOW() AS time
      FROM generic_inference_jobs
      WHERE token = ?)",
                                                      job));
  if (current.job_has_result) return ReservationAttempt{.job_has_result = true};
  if (current.keeps_out(step) && current.retry_at != own_end) return ReservationAttempt{};
  DateTime end = current.time + (step == DeliveryStep::Storing ? for_storing : for_downloading);
  auto reserved = TRY(db.execute(R"(
      UPDATE generic_inference_jobs
      SET retry_at = ?, updated_at = updated_at
      WHERE token = ? AND retry_at <=> ? AND status != 'complete_success')",
                                 end, job, current.retry_at));
  if (reserved.rows_affected == 0) return ReservationAttempt{};  // another delivery was faster
  return ReservationAttempt{.end = end};
}

Result<bool, DatabaseError> job_has_result(Transactor db, const InferenceJobToken& job) {
  return db.fetch_one<bool>("SELECT status = 'complete_success' FROM generic_inference_jobs WHERE token = ?", job);
}

Result<void, DatabaseError> end_job_reservation(Transactor db, const InferenceJobToken& job, DateTime own_end) {
  TRY(db.execute(
      "UPDATE generic_inference_jobs SET retry_at = NULL, updated_at = updated_at WHERE token = ? AND retry_at = ?",
      job, own_end));
  return {};
}

}  // namespace mysql_queries
