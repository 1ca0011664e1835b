/*
 * Joins the messages of an error and all its causes with colons, before the alert is moved to the
 * pager.
 */
#include "service/job/worker/alert_on_error.h"

std::unexpected<Error> alert_pager_and_return_err(const Pager& pager, NotificationDetails alert) {
  auto text = alert.error->message();
  for (const Error* cause = alert.error->cause(); cause; cause = cause->cause()) text += ": " + cause->message();
  pager.enqueue_page(std::move(alert));
  return fail(std::move(text));
}
