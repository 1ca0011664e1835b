/*
 * Polls the sidecar until it is healthy. A set stop flag ends the loop too, so a return alone
 * doesn't prove health.
 */
#include "service/job/deprecated/speech_synth_job/job_steps/health_check_trap.h"

#include "lib/log/log.h"

using namespace std::chrono_literals;

void maybe_block_on_sidecar_health_check(const TtsSidecarHealthCheckClient& sidecar, const StopFlag& stop_flag) {
  // The pauses grow from 500 ms to 750, 1000 and so on, up to 5000.
  for (auto pause = 500ms; !stop_flag.is_set(); pause = std::min(pause + 250ms, 5000ms)) {
    log_info("Performing sidecar health check...");
    auto health = sidecar.request_health_check();
    if (health && health->success && health->is_healthy) return;
    if (health) log_error("Sidecar health is reported as UNHEALTHY!");
    else log_error("Sidecar health check failed for reason: {}", health.error().debug());
    stop_flag.pause(pause);
  }
}
