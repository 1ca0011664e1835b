#pragma once
#include "lib/pager/pager.h"

// Raises an alert that has an error, and gives back that error with its causes in one line:
//
//   return alert_pager_and_return_err(pager, {.title = "Video download failed", .error = file.error()});
std::unexpected<Error> alert_pager_and_return_err(const Pager& pager, NotificationDetails alert);
