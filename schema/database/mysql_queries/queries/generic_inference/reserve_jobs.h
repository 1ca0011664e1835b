#pragma once
// Reservations that keep several deliveries of one result from storing it several times, on whichever servers they
// arrive. A reservation is the time in the job's column `retry_at` at which it ends. Only fal's and Beeble's jobs are
// reserved. Reserving a job doesn't change its `updated_at`, which clients see.
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

enum class DeliveryStep : uint8_t {
  Downloading,  // reserves the job for 15 seconds
  Storing,      // reserves it for a minute, also if another delivery has only reserved it for downloading
};

struct ReservationAttempt {
  bool job_has_result = false;  // such a job can't be reserved
  std::optional<DateTime> end;  // nullopt if the job wasn't reserved
};
// Reserves the job, unless another delivery has. To extend or replace a reservation, pass its end as `own_end`.
Result<ReservationAttempt, DatabaseError> try_to_reserve_job(Transactor db, const InferenceJobToken& job,
                                                             DeliveryStep step,
                                                             const std::optional<DateTime>& own_end = std::nullopt);
Result<bool, DatabaseError> job_has_result(Transactor db, const InferenceJobToken& job);
// Does nothing if another delivery has replaced this reservation. Call this only once per reservation, because the next
// one may end in the same second.
Result<void, DatabaseError> end_job_reservation(Transactor db, const InferenceJobToken& job, DateTime own_end);

}  // namespace mysql_queries
