#pragma once
// Identifies everything that is done for one request. runtime::task_values() passes it on, and log lines and alerts
// show it.
#include "lib/reflect/token.h"

using TraceId = Token<"TraceId", "trace_", 26>;
