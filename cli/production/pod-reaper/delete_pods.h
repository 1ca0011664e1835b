#pragma once
#include <vector>

#include "lib/result/result.h"

// How kubectl ends doesn't count: it fails for every name that is gone already.
Result<void> delete_pod_batch(const std::vector<std::string>& names);
