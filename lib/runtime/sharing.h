#pragma once
// Functions for libraries whose tasks share something that belongs to their event loop, such as a connection.
#include <cstdint>

namespace runtime {

// Returns the unique number of the current task's event loop, or 0 on any other thread.
uint64_t loop_number();

// Lets all other tasks of the event loop that are ready run first, but not those whose events arrive meanwhile. If a
// busy client could keep others waiting, call sleep_for({}) instead, which lets those run first, too.
void yield();

}  // namespace runtime
