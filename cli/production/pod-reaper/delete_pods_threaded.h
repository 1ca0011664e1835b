#pragma once
#include <chrono>
#include <string>
#include <vector>

// Deletes in batches, several at a time, and returns when every name has been tried and a few more rounds are over.
// The pause follows each command that came back at once.
void delete_pods_threaded(const std::vector<std::string>& names,
                          std::chrono::milliseconds pause = std::chrono::seconds(5));
