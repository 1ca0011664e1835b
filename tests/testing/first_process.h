#pragma once
#include <functional>
#include <optional>

// Calls a function in a process like the first one of a container. When it has returned, sends the process a signal,
// and returns its exit status. Returns nullopt if this machine doesn't allow that.
std::optional<int> status_of_first_process_after(int signal_number, const std::function<void()>& start);
