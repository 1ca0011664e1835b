#pragma once
// Marks everything that is done for one request. runtime::task_values() carries it, and log lines and alerts show it.
#include "lib/reflect/token.h"

using TraceId = Token<"TraceId", "trace_", 26>;
