#pragma once
#include <pthread.h>

#include <thread>

#include "lib/log/log.h"

// An exception ends only this thread, and is logged behind the failure's line. Throws when there can be no thread.
inline std::jthread start_named_thread(std::string name, std::string_view failure_line, std::function<void()> body) {
  return std::jthread([=] {
    pthread_setname_np(pthread_self(), name.substr(0, 15).c_str());  // the system takes no more
    try {
      body();
    } catch (const std::exception& error) { log_warn("{}: {}", failure_line, error.what()); }
  });
}
