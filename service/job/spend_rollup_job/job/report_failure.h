#pragma once
#include "service/job/worker/worker.h"

struct RollupFailure {
  std::string log_line;  // followed by the error
  std::string_view alert_title;
  std::string subject = {};  // precedes the error in the alert
};
// Logs a failure, raises an alert and counts the failure.
void report_failure(const Worker& worker, const RollupFailure& failure, const Error& error);
