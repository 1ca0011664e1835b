#pragma once
// Ensures that only one delivery stores the result of a job. Providers deliver a result again if they get no response
// within 10 or 15 seconds, so several deliveries for one job may be in progress, also on different servers.
//
// Each delivery reserves the job for 15 seconds, in which it can download its files. After that, the next one may
// download them, too, because a download may hardly progress. The first delivery that has its files then reserves the
// job until it has stored them.
#include "schema/database/mysql_queries/queries/generic_inference/reserve_jobs.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

class JobReservation {
 public:
  JobReservation(const Call& call, const InferenceJobToken& job) : call_(call), job_(job) {}
  ~JobReservation();
  JobReservation(const JobReservation&) = delete;

  // Call these before you download or store anything. They do nothing if that step has already begun.
  // begin_downloading() waits while another delivery has reserved the job, and begin_storing() only while another one
  // is storing. They fail if the job has a result by then, or if the server is stopping while they wait.
  Result<void, CommonWebError> begin_downloading() { return begin(mysql_queries::DeliveryStep::Downloading); }
  Result<void, CommonWebError> begin_storing() { return begin(mysql_queries::DeliveryStep::Storing); }

 private:
  Result<void, CommonWebError> begin(mysql_queries::DeliveryStep step);
  Result<void, CommonWebError> reserve(mysql_queries::DeliveryStep step);
  void keep_extending();
  void extend();
  void stop_extending();

  const Call& call_;
  InferenceJobToken job_;
  std::optional<DateTime> end_;
  std::optional<mysql_queries::DeliveryStep> step_;
  runtime::Parker stop_, stopped_;  // for the task that extends the reservation while files are stored
};
