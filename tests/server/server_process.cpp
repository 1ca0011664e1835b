#include "tests/server/server_process.h"

ServerProcess::ServerProcess(const Settings& settings) : RunningProgram("lumora_web", settings) {
  constexpr std::string_view line = "Listening on ";
  if (!wait_for_log(line)) throw std::runtime_error("lumora_web does not listen: " + log());
  auto text = log();
  auto start = text.find(line) + line.size();
  address_ = text.substr(start, text.find('\n', start) - start);
}
