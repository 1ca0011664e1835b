#pragma once
// A MariaDB or Redis of a test's own, empty, which the test may stop and start again. It ends with the program at the
// latest, however that ends.
#include <functional>
#include <string>
#include <vector>

class TestService {
 public:
  // "mariadb", which takes further options for its command line, or "redis"; started.
  explicit TestService(std::string name, const std::vector<std::string>& options = {});
  ~TestService() { stop(); }
  TestService(const TestService&) = delete;

  const std::string& url() const { return url_; }
  void start() { run("start"); }
  void stop() { run("stop"); }

 private:
  void run(const char* action);
  std::string name_, folder_, url_;
};

// Calls ask() from tasks and from a thread while the service goes and comes back. It must fail (return false)
// meanwhile, and not once afterwards.
void ask_through_a_restart(TestService& service, const std::function<bool()>& ask);
