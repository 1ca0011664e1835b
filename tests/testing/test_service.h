#pragma once
// A separate, empty MariaDB or Redis, which a test may stop and start again. It stops with the test program at the
// latest, even if that crashes.
#include <csignal>
#include <functional>
#include <string>
#include <vector>

class TestService {
 public:
  // Starts the service "mariadb" or "redis". Only "mariadb" takes options for its command line.
  explicit TestService(std::string name, const std::vector<std::string>& options = {});
  ~TestService() { stop(); }
  TestService(const TestService&) = delete;

  const std::string& url() const { return url_; }
  void start() { run("start"); }
  void stop() { run("stop"); }
  // Makes the service hang: the system still accepts connections for it, but it doesn't respond until resume().
  void suspend() const;
  void resume() const { send(SIGCONT); }

 private:
  void run(const char* action);
  pid_t send(int signal) const;  // returns the service's process
  std::string name_, folder_, url_;
};

// Calls ask() from tasks and from a thread while the service stops and starts again. ask() must return false while the
// service is down, and always true afterwards.
void ask_through_a_restart(TestService& service, const std::function<bool()>& ask);
