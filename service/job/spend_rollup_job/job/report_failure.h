#pragma once
#include "service/job/worker/worker.h"

struct RollupFailure {
  std::string log_line;  // the error follows it
  std::string_view alert_title;
  std::string subject = {};  // stands before the error in the alert
};
// Logs it, raises an alert and counts it.
void report_failure(const Worker& worker, const RollupFailure& failure, const Error& error);
