#pragma once
// For libraries whose tasks share something that belongs to their event loop.
#include <cstdint>

namespace runtime {

// Of the current task's event loop; no two have the same. 0 on any other thread.
uint64_t loop_number();

// Lets all other tasks of the event loop that are ready go on first.
void yield();

}  // namespace runtime
