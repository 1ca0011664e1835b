#pragma once
#include "lib/jobs_common/stop_flag.h"
#include "service/job/deprecated/speech_synth_job/http_clients/sidecar_clients.h"

// Returns when the sidecar says that it is healthy, however long that takes, or when the worker is to stop.
void maybe_block_on_sidecar_health_check(const TtsSidecarHealthCheckClient& sidecar, const StopFlag& stop_flag);
