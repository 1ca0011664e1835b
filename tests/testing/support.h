#pragma once
// What tests share.
#include <functional>
#include <string>
#include <string_view>

// Runs the body as a task of an event loop, and once more on an ordinary thread: both must behave alike.
void on_loop_and_thread(const std::function<void()>& body);

// Expected JSON, written over several lines, as replies have it: without line breaks and the indentation behind them.
std::string one_line(std::string_view json);
