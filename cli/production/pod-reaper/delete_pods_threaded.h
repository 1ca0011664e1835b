#pragma once
#include <chrono>
#include <string>
#include <vector>

// Deletes the pods in batches, several at a time. Returns after every name was tried, and a few more rounds. `pause`
// follows each command that returned at once.
void delete_pods_threaded(const std::vector<std::string>& names,
                          std::chrono::milliseconds pause = std::chrono::seconds(5));
