#pragma once
// lumora_web as operators run it, on a port of its own and with a developer's settings:
//
//   ServerProcess server({{"ENABLE_PAGING", "true"}});
//   http::fetch({.url = server.url() + "/_status"});
#include "tests/testing/running_program.h"

class ServerProcess : public RunningProgram {
 public:
  explicit ServerProcess(const Settings& settings = {});  // returns when it listens

  std::string url() const { return "http://" + address_; }

 private:
  std::string address_;
};

// Runs the server with settings that should not let it start.
inline process::ExitResult run_with_invalid_settings(const Settings& settings) {
  return run_program("lumora_web", settings);
}
