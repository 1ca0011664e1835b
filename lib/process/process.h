#pragma once
// Runs other programs:  auto ended = TRY(process::run({.arguments = {"ffprobe", "-v", "quiet", path}}));
//
// No shell takes part: every argument reaches the program as it is. The program has no input and inherits no open file.
#include <chrono>
#include <functional>
#include <string>
#include <vector>

#include "lib/result/result.h"

namespace process {

struct Usage {
  size_t memory = 0;  // held now, without what is mapped from files
  std::chrono::milliseconds cpu_time{};
};

// Held by the kernel, also when nobody else looks any more.
struct Limits {
  std::chrono::milliseconds cpu_time = std::chrono::hours(1);  // of all cores together
  uint64_t file_size = 1 << 30;                                // of each file that it writes
};

struct Command {
  std::vector<std::string> arguments;  // the first is the program, looked up on the search path
  std::chrono::milliseconds timeout = std::chrono::minutes(5);  // then it is killed
  size_t largest_output = 16 << 20;                             // of a longer one the end is kept
  // Asked forty times a second while the program runs; at a "no" it is killed.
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

// Fails only when the program can't be started or watched. The program is killed when this process ends, however it
// does.
Result<ExitResult> run(const Command& command);

// A program that stays at our side, with one end of a socket as its standard input and output. It is killed at the end
// of this object, and must end by itself when the socket does.
class ChildProcess {
 public:
  static Result<ChildProcess> start(std::vector<std::string> arguments);
  ChildProcess(ChildProcess&& other) noexcept
      : process_(std::exchange(other.process_, 0)), socket_(std::exchange(other.socket_, -1)) {}
  ~ChildProcess();

  int socket() const { return socket_; }  // our end; it doesn't block
  Usage usage() const;
  void set_limits(const Limits& limits) const;  // the time counts from now on

 private:
  ChildProcess(pid_t process, int socket) : process_(process), socket_(socket) {}
  pid_t process_;
  int socket_;
};

}  // namespace process
