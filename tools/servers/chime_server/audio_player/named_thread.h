#pragma once
#include <pthread.h>

#include <thread>

#include "lib/log/log.h"

// Starts a thread. An exception in it ends only that thread, and is logged after `failure_line`. Throws if the thread
// can't be started.
inline std::jthread start_named_thread(std::string name, std::string_view failure_line, std::function<void()> body) {
  return std::jthread([=] {
    pthread_setname_np(pthread_self(), name.substr(0, 15).c_str());  // the system's limit
    try {
      body();
    } catch (const std::exception& error) { log_warn("{}: {}", failure_line, error.what()); }
  });
}
