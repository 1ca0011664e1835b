#include "service/web/lumora_web/http_server/endpoints/webhooks/job_reservation.h"

#include "lib/log/log.h"
#include "service/web/lumora_web/state/server_state.h"

using namespace std::chrono_literals;
using mysql_queries::DeliveryStep;

Result<void, CommonWebError> JobReservation::reserve(DeliveryStep step) {
  constexpr auto pause = 1s, patience = 60s;
  for (auto last_success = runtime::Clock::now();; runtime::sleep_for(pause)) {
    auto attempt = mysql_queries::try_to_reserve_job(call_.server.mysql, job_, step, end_);
    if (attempt && attempt->end) {
      end_ = attempt->end;
      return {};
    }
    if (attempt && attempt->job_has_result)  // WebhookDelivery::handle_once() reports this as a success
      return fail(CommonWebError::server_error_with_message("the job already has a result"));
    if (attempt) last_success = runtime::Clock::now();
    else log_warn("Could not reserve job {}: {}", job_, attempt.error().display());
    if (call_.request.server_is_stopping()) return fail(CommonWebError::ServiceUnavailable);
    if (!attempt && runtime::Clock::now() - last_success > patience) return fail(CommonWebError(attempt.error()));
    runtime::release_unused_stack();
  }
}

Result<void, CommonWebError> JobReservation::begin(DeliveryStep step) {
  if (step_ == step) return {};
  stop_extending();
  TRY(reserve(step));
  step_ = step;
  if (step == DeliveryStep::Storing) keep_extending();
  return {};
}

void JobReservation::keep_extending() {
  // The task needs its own copy of `stopped_`, because unpark() lets the destructor of this object continue.
  runtime::spawn([this, stopped = stopped_]() mutable {
    while (!stop_.park(runtime::after(20s))) extend();
    stopped.unpark();
  });
}

void JobReservation::stop_extending() {
  if (step_ != DeliveryStep::Storing) return;
  stop_.unpark();
  stopped_.park();
  step_.reset();
}

void JobReservation::extend() {
  auto attempt = mysql_queries::try_to_reserve_job(call_.server.mysql, job_, DeliveryStep::Storing, end_);
  if (!attempt) log_warn("Could not extend the reservation of job {}: {}", job_, attempt.error().display());
  else if (attempt->end) end_ = attempt->end;
}

JobReservation::~JobReservation() {
  stop_extending();
  if (!end_) return;
  auto ended = mysql_queries::end_job_reservation(call_.server.mysql, job_, *end_);
  if (!ended) log_warn("Could not end the reservation of job {}: {}", job_, ended.error().display());
}
