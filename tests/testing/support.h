#pragma once
// What tests share.
#include <functional>
#include <optional>
#include <string>
#include <string_view>

// Runs the body as a task of an event loop, and once more on an ordinary thread: both must behave alike.
void on_loop_and_thread(const std::function<void()>& body);

// Expected JSON, written over several lines, as replies have it: without line breaks and the indentation behind them.
std::string one_line(std::string_view json);

// Sets a variable, or with std::nullopt unsets it, for the time of a scope. What the environment held before comes
// back.
class SetEnvironment {
 public:
  SetEnvironment(std::string name, const std::optional<std::string>& value);
  ~SetEnvironment();
  SetEnvironment(const SetEnvironment&) = delete;

 private:
  std::string name_;
  std::optional<std::string> before_;
};
