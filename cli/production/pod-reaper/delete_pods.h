#pragma once
#include <vector>

#include "lib/result/result.h"

// Ignores the exit status of kubectl, because it fails for each pod that no longer exists.
Result<void> delete_pod_batch(const std::vector<std::string>& names);
