/*
 * Runs programs as child processes of the test, with their settings as environment variables.
 * RunningProgram sends the output of its child to a temporary file, which the waiting methods read
 * again and again until a text appears or the child ends. wait() collects the child and sets
 * process_ to 0, after which another wait() returns 0 and ask_to_stop() does nothing.
 * run_program() starts the same command but returns only when it is over.
 */
#include "tests/testing/running_program.h"

#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "lib/files/filesys/filesys.h"
#include "tests/testing/eventually.h"
#include "tests/testing/test_database.h"

// Programs are in the same folder as the test programs. Servers and health endpoints use any free port.
static std::vector<std::string> command(std::string_view name, const Settings& settings,
                                        const std::vector<std::string>& arguments) {
  // env applies assignments in order, so a setting overrides a default of the same name. It then
  // becomes the program, which keeps the process ID for signals.
  std::vector<std::string> words;
  for (auto* word : {"env", "BIND_ADDRESS=127.0.0.1:0", "HTTP_BIND_ADDRESS=127.0.0.1:0", "LOG_FILTER=info",
                     "SERVER_ENVIRONMENT=development"})
    words.emplace_back(word);
  for (const auto& [setting, value] : settings) words.push_back(fmt::format("{}={}", setting, value));
  words.push_back(std::filesystem::read_symlink("/proc/self/exe").replace_filename(name));
  words.insert(words.end(), arguments.begin(), arguments.end());
  return words;
}

RunningProgram::RunningProgram(std::string_view name, const Settings& settings,
                               const std::vector<std::string>& arguments)
    : log_file_(must(TemporaryFile::create())) {
  int log = open(log_file_.path().c_str(), O_WRONLY | O_CLOEXEC);
  auto words = command(name, settings, arguments);
  // Built before fork(), because allocating in the child of a multithreaded program could
  // deadlock.
  std::vector<char*> argv;
  for (auto& word : words) argv.push_back(word.data());
  argv.push_back(nullptr);
  process_ = fork();
  if (process_ == 0) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);  // so that a killed test program leaves no processes behind
    dup2(log, STDOUT_FILENO);
    dup2(log, STDERR_FILENO);
    execvp(argv[0], argv.data());
    _exit(127);
  }
  close(log);
}

void RunningProgram::ask_to_stop() const {
  if (process_ > 0) ::kill(process_, SIGTERM);
}

// WNOWAIT leaves an ended child for wait() to collect; si_pid stays 0 while it runs.
static bool has_ended(int process) {
  siginfo_t ended{};
  return waitid(P_PID, process, &ended, WEXITED | WNOHANG | WNOWAIT) != 0 || ended.si_pid;
}

int RunningProgram::wait() {
  if (process_ <= 0) return 0;
  if (!eventually([&] { return has_ended(process_); })) ::kill(process_, SIGKILL);
  int status = 0;
  waitpid(std::exchange(process_, 0), &status, 0);
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

int RunningProgram::stop() {
  ask_to_stop();
  return wait();
}

std::string RunningProgram::log() const { return must(filesys::file_read_bytes(log_file_.path())); }

bool RunningProgram::wait_for_log(std::string_view text) const {
  auto is_logged = [&] {
    auto written = log();
    // If the text is missing, the search starts at npos and finds nothing. The newline shows that
    // the whole line, such as an address, has been written.
    return written.find('\n', written.find(text)) != std::string::npos;
  };
  eventually([&] { return is_logged() || has_ended(process_); });
  // Looks again, since the program may have logged the text just before it ended.
  return is_logged();
}

std::string RunningProgram::listening_address() const {
  constexpr std::string_view line = "Listening on ";
  if (!wait_for_log(line)) throw std::runtime_error("the program does not listen: " + log());
  auto text = log();
  auto start = text.find(line) + line.size();
  return text.substr(start, text.find('\n', start) - start);
}

process::ExitResult run_program(std::string_view name, const Settings& settings,
                                const std::vector<std::string>& arguments) {
  return must(process::run({.arguments = command(name, settings, arguments), .timeout = std::chrono::minutes(1)}));
}
