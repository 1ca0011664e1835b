#pragma once
// One of our programs as operators run it: a process with settings, signals and a log. It has the test's environment
// besides, and in it the addresses of the services.
//
//   RunningProgram job("usage_stats_job", {{"MYSQL_URL", db.url()}});
//   ASSERT_TRUE(job.wait_for_log("Connected to MySQL.")) << job.log();
//   EXPECT_EQ(job.stop(), 0);
#include <string>
#include <vector>

#include "lib/files/temporary_file.h"
#include "lib/process/process.h"

using Settings = std::vector<std::pair<std::string, std::string>>;  // of two with one name the later counts

class RunningProgram {
 public:
  RunningProgram(std::string_view name, const Settings& settings, const std::vector<std::string>& arguments = {});
  ~RunningProgram() { stop(); }
  RunningProgram(const RunningProgram&) = delete;

  void ask_to_stop() const;  // as a container's host does
  int wait();                // the exit code
  int stop();                // both
  void kill();               // for one that would not stop
  std::string log() const;   // all that it has written
  // Returns when the log has a whole line with the text; false when the program has ended, or after a minute.
  bool wait_for_log(std::string_view text) const;
  std::string listening_address() const;  // of a server, as soon as it has one; throws when it never does

 private:
  TemporaryFile log_file_;
  int process_ = 0;
};

// For one that ends by itself, or should not even start.
process::ExitResult run_program(std::string_view name, const Settings& settings,
                                const std::vector<std::string>& arguments = {});
