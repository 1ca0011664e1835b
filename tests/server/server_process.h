#pragma once
// lumora_web as operators run it, on a port of its own and with a developer's settings:
//
//   ServerProcess server({{"ENABLE_PAGING", "true"}});
//   http::fetch({.url = server.url() + "/_status"});
#include <string>
#include <vector>

#include "lib/process/process.h"

using Settings = std::vector<std::pair<std::string, std::string>>;

class ServerProcess {
 public:
  explicit ServerProcess(const Settings& settings = {});  // returns when it listens
  ~ServerProcess();
  ServerProcess(const ServerProcess&) = delete;

  std::string url() const { return "http://" + address_; }
  void ask_to_stop() const;  // as a container's host does
  int wait();                // the exit code
  std::string log() const;
  // Returns when the log has the text, or after ten seconds; false then.
  bool wait_for_log(std::string_view text) const;

 private:
  int process_ = 0;
  std::string log_file_, address_;
};

// Runs the server with settings that should not let it start.
process::Ended start_in_vain(const Settings& settings);
