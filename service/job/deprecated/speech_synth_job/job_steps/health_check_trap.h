#pragma once
#include "lib/jobs_common/stop_flag.h"
#include "service/job/deprecated/speech_synth_job/http_clients/sidecar_clients.h"

// Waits until the sidecar reports that it is healthy, however long that takes, or until the worker is stopped.
void maybe_block_on_sidecar_health_check(const TtsSidecarHealthCheckClient& sidecar, const StopFlag& stop_flag);
