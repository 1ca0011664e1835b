#pragma once
// Runs lumora_web as operators do, on a free port and with a developer's settings:
//
//   ServerProcess server({{"ENABLE_PAGING", "true"}});
//   http::fetch({.url = server.url() + "/_status"});
#include "tests/testing/running_program.h"

class ServerProcess : public RunningProgram {
 public:
  explicit ServerProcess(const Settings& settings = {});  // returns when the server listens

  std::string url() const { return "http://" + address_; }

 private:
  std::string address_;
};

// Runs the server with settings with which it should refuse to start.
inline process::ExitResult run_with_invalid_settings(const Settings& settings) {
  return run_program("lumora_web", settings);
}
