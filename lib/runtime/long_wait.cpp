/*
 * Relies on the count in the task's client context, which acquire_resource() raises and the
 * permit's release lowers again.
 */
#include "lib/runtime/long_wait.h"

#include "lib/easyenv/env.h"
#include "lib/log/log.h"
#include "lib/runtime/client.h"

void runtime::assert_no_resource_held() {
  if (client_context().held_resources <= 0) return;
  log_error("A task started a long wait while it was holding a connection");
  if (get_env_bool_or_default("ABORT_ON_BROKEN_RULES", false)) std::abort();
}
