#include "tests/server/server_process.h"

#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "lib/files/filesys/filesys.h"
#include "lib/runtime/runtime.h"
#include "tests/testing/test_database.h"

using namespace std::chrono_literals;

static std::vector<std::string> command(const Settings& settings) {
  std::vector<std::string> arguments;
  for (auto* argument : {"env", "BIND_ADDRESS=127.0.0.1:0", "LOG_FILTER=info"}) arguments.emplace_back(argument);
  for (const auto& [name, value] : settings) arguments.push_back(fmt::format("{}={}", name, value));
  arguments.emplace_back(LUMORA_WEB);
  return arguments;
}

ServerProcess::ServerProcess(const Settings& settings) : log_file_("/tmp/lumora-web-log.XXXXXX") {
  int log = mkostemp(log_file_.data(), O_CLOEXEC);
  auto arguments = command(settings);
  std::vector<char*> argv;
  for (auto& argument : arguments) argv.push_back(argument.data());
  argv.push_back(nullptr);
  process_ = fork();
  if (process_ == 0) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);  // a test program that is killed leaves no server behind
    dup2(log, STDOUT_FILENO);
    dup2(log, STDERR_FILENO);
    execvp(argv[0], argv.data());
    _exit(127);
  }
  close(log);

  constexpr std::string_view line = "Listening on ";
  if (!wait_for_log(line)) {
    kill(process_, SIGKILL);
    wait();
    throw std::runtime_error("lumora_web does not listen: " + this->log());
  }
  auto text = this->log();
  auto start = text.find(line) + line.size();
  address_ = text.substr(start, text.find('\n', start) - start);
}

ServerProcess::~ServerProcess() {
  ask_to_stop();
  wait();
  unlink(log_file_.c_str());
}

void ServerProcess::ask_to_stop() const {
  if (process_ > 0) kill(process_, SIGTERM);
}

int ServerProcess::wait() {
  int status = 0;
  if (process_ > 0) waitpid(std::exchange(process_, 0), &status, 0);
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

std::string ServerProcess::log() const { return must(filesys::file_read_bytes(log_file_)); }

bool ServerProcess::wait_for_log(std::string_view text) const {
  for (auto deadline = runtime::after(10s); runtime::Clock::now() < deadline; runtime::sleep_for(10ms)) {
    auto found = log().find(text);
    if (found != std::string::npos && log().find('\n', found) != std::string::npos) return true;
    siginfo_t ended{};
    if (waitid(P_PID, process_, &ended, WEXITED | WNOHANG | WNOWAIT) == 0 && ended.si_pid) return false;
  }
  return false;
}

process::Ended start_in_vain(const Settings& settings) {
  return must(process::run({.arguments = command(settings), .timeout = 20s}));
}
