#include "tests/testing/support.h"

#include "lib/runtime/runtime.h"

void on_loop_and_thread(const std::function<void()>& body) {
  runtime::Loop loop;
  loop.spawn(body);
  loop.stop();
  loop.run();
  body();
}

std::string one_line(std::string_view json) {
  std::string line;
  while (!json.empty()) {
    line += json.substr(0, json.find('\n'));
    json.remove_prefix(std::min(json.size(), json.find_first_not_of("\n ", json.find('\n'))));
  }
  return line;
}

static void set_or_unset(const std::string& name, const std::optional<std::string>& value) {
  if (value) setenv(name.c_str(), value->c_str(), 1);
  else unsetenv(name.c_str());
}

SetEnvironment::SetEnvironment(std::string name, const std::optional<std::string>& value) : name_(std::move(name)) {
  if (const char* before = std::getenv(name_.c_str())) before_ = before;
  set_or_unset(name_, value);
}

SetEnvironment::~SetEnvironment() { set_or_unset(name_, before_); }
