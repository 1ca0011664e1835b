#pragma once
// What tests share.
#include <functional>

// Runs the body as a task of an event loop, and once more on an ordinary thread: both must behave alike.
void on_loop_and_thread(const std::function<void()>& body);
