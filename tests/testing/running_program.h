#pragma once
// Runs one of our programs as operators do: as a process with settings, signals and a log. It also inherits the test's
// environment, which contains the addresses of the database, the cache and the bucket.
//
//   RunningProgram job("usage_stats_job", {{"MYSQL_URL", db.url()}});
//   ASSERT_TRUE(job.wait_for_log("Connected to MySQL.")) << job.log();
//   EXPECT_EQ(job.stop(), 0);
#include <string>
#include <vector>

#include "lib/files/temporary_file.h"
#include "lib/process/process.h"

using Settings = std::vector<std::pair<std::string, std::string>>;  // the last value of a name wins

class RunningProgram {
 public:
  RunningProgram(std::string_view name, const Settings& settings, const std::vector<std::string>& arguments = {});
  ~RunningProgram() { stop(); }
  RunningProgram(const RunningProgram&) = delete;

  void ask_to_stop() const;  // sends SIGTERM, like a container's host
  int wait();                // returns the exit code
  int stop();                // asks it to stop and waits
  std::string log() const;   // everything that it has written
  // Waits until the log has a complete line with the text. Returns false if the program exits first, or after a minute.
  bool wait_for_log(std::string_view text) const;
  // Waits until a server listens, and returns its address. Throws if that never happens.
  std::string listening_address() const;

 private:
  TemporaryFile log_file_;
  int process_ = 0;
};

// Runs a program that exits by itself, or that should fail to start.
process::ExitResult run_program(std::string_view name, const Settings& settings,
                                const std::vector<std::string>& arguments = {});
