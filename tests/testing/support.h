#pragma once
// Functions that many tests need.
#include <functional>
#include <optional>
#include <string>
#include <string_view>

// Runs the body as a task of an event loop, and again on an ordinary thread, because both must behave in the same way.
void on_loop_and_thread(const std::function<void()>& body);

// Removes line breaks and indentation, so that a test can write expected JSON on several lines.
std::string one_line(std::string_view json);

// Sets an environment variable, or unsets it if the value is nullopt. The destructor restores the previous value.
class SetEnvironment {
 public:
  SetEnvironment(std::string name, const std::optional<std::string>& value);
  ~SetEnvironment();
  SetEnvironment(const SetEnvironment&) = delete;

 private:
  std::string name_;
  std::optional<std::string> before_;
};
