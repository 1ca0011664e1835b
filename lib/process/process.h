#pragma once
// Runs other programs:  auto ended = TRY(process::run({.arguments = {"ffprobe", "-v", "quiet", path}}));
//
// This uses no shell, so the program gets its arguments unchanged. Its standard input is empty, and it inherits no open
// files.
#include <chrono>
#include <functional>
#include <string>
#include <vector>

#include "lib/result/result.h"

namespace process {

struct Usage {
  size_t memory = 0;  // bytes currently in use, without mapped files
  std::chrono::milliseconds cpu_time{};
};

// Limits that the kernel enforces, even if this process no longer watches the program.
struct Limits {
  std::chrono::milliseconds cpu_time = std::chrono::hours(1);  // of all cores together
  uint64_t file_size = 1 << 30;                                // bytes per file that it writes
};

struct Command {
  std::vector<std::string> arguments;  // the first one is the program, which is searched for in PATH
  std::chrono::milliseconds timeout = std::chrono::minutes(5);  // the program is killed after this time
  size_t largest_output = 16 << 20;  // bytes per output; only the end of a longer one is kept
  // Called 40 times per second while the program runs, and more often while it writes output. If it returns false, the
  // program is killed.
  std::function<bool(const Usage&)> may_go_on = {};
  Limits limits = {};
};

struct ExitResult {
  int code = 0;  // the exit code, or the signal's number
  bool by_signal = false;
  bool timed_out = false;
  std::string output, error_output;

  bool is_success() const { return code == 0 && !by_signal; }
  std::string status() const;  // "exit status: 1", "signal: 9 (SIGKILL)"
};

// Runs a program and waits until it has ended. Fails only if the program can't be started or watched. If this process
// ends first, for whatever reason, the program is killed.
Result<ExitResult> run(const Command& command);

// A program that runs in the background. Its standard input and output are one end of a socket. It is killed when this
// object is destroyed. It must also exit by itself when the socket is closed, because this process may be killed.
class ChildProcess {
 public:
  static Result<ChildProcess> start(std::vector<std::string> arguments);
  ChildProcess(ChildProcess&& other) noexcept
      : process_(std::exchange(other.process_, 0)), socket_(std::exchange(other.socket_, -1)) {}
  ~ChildProcess();

  int socket() const { return socket_; }  // our end, which is non-blocking
  Usage usage() const;
  void set_limits(const Limits& limits) const;  // the CPU time counts from now on

 private:
  ChildProcess(pid_t process, int socket) : process_(process), socket_(socket) {}
  pid_t process_;
  int socket_;
};

}  // namespace process
