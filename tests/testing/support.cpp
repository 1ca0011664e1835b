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
