#pragma once
#include "lib/runtime/runtime.h"

// Waits up to a minute until the condition is true, for example because of a background task:
//
//   ASSERT_TRUE(eventually([&] { return status_of(job) != "pending"; }));
template <class Condition>
bool eventually(Condition condition) {
  auto deadline = runtime::after(std::chrono::seconds(60));
  while (!condition()) {
    if (runtime::Clock::now() > deadline) return false;
    runtime::sleep_for(std::chrono::milliseconds(10));
  }
  return true;
}
