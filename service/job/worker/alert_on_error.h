#pragma once
#include "lib/pager/pager.h"

// Raises an alert and returns its error, which must be set, with all of its causes in one line:
//
//   return alert_pager_and_return_err(pager, {.title = "Video download failed", .error = file.error()});
std::unexpected<Error> alert_pager_and_return_err(const Pager& pager, NotificationDetails alert);
