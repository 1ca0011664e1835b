#include "lib/process/process.h"

#include <fcntl.h>
#include <signal.h>
#include <string.h>
#include <sys/epoll.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>
extern "C" {  // missing in the header of glibc 2.36
#include <sys/pidfd.h>
}

#include <filesystem>
#include <fstream>
#include <iterator>
#include <sstream>

#include "lib/log/log.h"
#include "lib/runtime/long_wait.h"
#include "lib/runtime/runtime.h"

namespace process {

namespace {

class Descriptor {
 public:
  explicit Descriptor(int number = -1) : number_(number) {}
  Descriptor(Descriptor&& other) : number_(std::exchange(other.number_, -1)) {}
  Descriptor& operator=(Descriptor&& other) { return std::swap(number_, other.number_), *this; }
  ~Descriptor() { reset(); }
  void reset() {
    if (number_ >= 0) close(std::exchange(number_, -1));
  }
  operator int() const { return number_; }

 private:
  int number_;
};

// One of the program's two outputs, and the text that was read from it.
struct Output {
  Descriptor ours, theirs;
  size_t largest;
  std::string text = {};

  // Reads what is available. Returns false at the end of the output.
  bool read_available() {
    char buffer[16384];
    ssize_t got;
    while ((got = read(ours, buffer, sizeof buffer)) > 0) {
      text.append(buffer, got);
      if (text.size() > 2 * largest) keep_end();
    }
    return got < 0 && errno == EAGAIN;
  }
  void keep_end() {
    if (text.size() > largest) text.erase(0, text.size() - largest);
  }
};

Output make_output(size_t largest) {
  int ends[2] = {-1, -1};
  if (pipe2(ends, O_CLOEXEC) == 0) fcntl(ends[0], F_SETFL, O_NONBLOCK);
  return {Descriptor(ends[0]), Descriptor(ends[1]), largest};
}

// Sets the soft limit only, so that it can be raised again. If the program exceeds it, the kernel ends it with a
// signal.
void limit(pid_t process, __rlimit_resource resource, rlim_t most) {
  rlimit limit{};
  prlimit(process, resource, nullptr, &limit);
  limit.rlim_cur = std::min(limit.rlim_max, most);
  prlimit(process, resource, &limit, nullptr);
}

// The CPU time counts from the program's start.
void set_limits_of(pid_t process, const Limits& limits) {
  limit(process, RLIMIT_CPU, std::chrono::ceil<std::chrono::seconds>(limits.cpu_time).count() + 1);
  limit(process, RLIMIT_FSIZE, limits.file_size);
}

// If memory runs out, the kernel kills the process with the highest score. That should be a program that processes a
// user's file, not the database.
void become_first_oom_victim() {
  int points = open("/proc/self/oom_score_adj", O_WRONLY);
  [[maybe_unused]] auto written = write(points, "1000", 4);
  close(points);
}

struct Beginning {
  char* const* arguments;
  std::array<int, 3> streams;  // -1 stands for /dev/null
  const Limits& limits;
  bool ends_with_thread;
};

// Turns the new process into the program, and returns only on failure. Until then, the process shares our memory, and
// the thread that started it is suspended. So nothing here may allocate memory or lock a mutex.
void become_program(const Beginning& beginning) {
  int nowhere = open("/dev/null", O_RDWR);
  for (int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
    dup2(beginning.streams[stream] < 0 ? nowhere : beginning.streams[stream], stream);
  closefrom(STDERR_FILENO + 1);
  set_limits_of(0, beginning.limits);
  limit(0, RLIMIT_CORE, 0);  // otherwise, exceeding a limit would write all memory to disk
  if (beginning.ends_with_thread) prctl(PR_SET_PDEATHSIG, SIGKILL);
  become_first_oom_victim();
  // Servers ignore some signals and block others. The program must start with the defaults.
  for (int number = 1; number < NSIG; ++number) signal(number, SIG_DFL);
  sigset_t none;
  sigemptyset(&none);
  sigprocmask(SIG_SETMASK, &none, nullptr);
  execvp(beginning.arguments[0], beginning.arguments);
}

// Starts a program. Doesn't use posix_spawn(), which can't set limits.
Result<pid_t> start(const std::vector<std::string>& command, std::array<int, 3> streams, const Limits& limits,
                    bool ends_with_thread) {
  std::vector<char*> arguments;
  for (const std::string& argument : command) arguments.push_back(const_cast<char*>(argument.c_str()));
  arguments.push_back(nullptr);
  const Beginning beginning{arguments.data(), streams, limits, ends_with_thread};

  // Blocks all signals, because our handlers must not run in the new process, which shares our memory.
  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_SETMASK, &all, &before);
  volatile int error = 0;
  pid_t child = vfork();
  if (child == 0) {
    become_program(beginning);
    error = errno;
    _exit(1);
  }
  if (child < 0) error = errno;
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
  if (error == 0) return child;
  if (child > 0) waitpid(child, nullptr, 0);
  return fail(fmt::format("{}: {}", command[0], strerror(error)));
}

// Measures the memory from outside, because a limit of the kernel would also count what libraries reserve but never
// use. Doesn't count the pages of mapped files, because the kernel can free them when it needs memory.
Usage usage_of(pid_t process) {
  constexpr size_t name_ends = 2, user_time = 14, system_time = 15;  // fields of proc(5), from 1
  std::string text;
  std::getline(std::ifstream(fmt::format("/proc/{}/stat", process)), text, '\0');
  std::istringstream rest(text.substr(std::min(text.rfind(')') + 1, text.size())));
  std::vector<std::string> fields(std::istream_iterator<std::string>(rest), {});
  auto field = [&](size_t number) -> size_t {
    size_t at = number - name_ends - 1;
    return at < fields.size() ? strtoull(fields[at].c_str(), nullptr, 10) : 0;
  };
  size_t reserved_pages = 0, held_pages = 0, pages_of_files = 0;
  std::ifstream(fmt::format("/proc/{}/statm", process)) >> reserved_pages >> held_pages >> pages_of_files;
  static const size_t ticks_a_second = sysconf(_SC_CLK_TCK), page = getpagesize();
  return {(held_pages - pages_of_files) * page,
          std::chrono::milliseconds((field(user_time) + field(system_time)) * 1000 / ticks_a_second)};
}

bool must_end(pid_t child, const Command& command) {
  if (!command.may_go_on) return false;
  // Until the child has called exec, it is still this program, with all of its memory.
  std::error_code ignored;
  if (std::filesystem::equivalent(fmt::format("/proc/{}/exe", child), "/proc/self/exe", ignored)) return false;
  return !command.may_go_on(usage_of(child));
}

// Collects the program's output until the program ends. Doesn't wait for the end of the outputs, because programs that
// it has started may keep them open longer.
Result<void> follow(pid_t child, std::array<Output*, 2> outputs, ExitResult& ended, const Command& command) {
  constexpr std::chrono::milliseconds between_checks(25);
  Descriptor process(pidfd_open(child, 0));
  Descriptor all(epoll_create1(EPOLL_CLOEXEC));
  for (int descriptor : {int(process), int(outputs[0]->ours), int(outputs[1]->ours)}) {
    epoll_event event{.events = EPOLLIN, .data = {.fd = descriptor}};
    if (epoll_ctl(all, EPOLL_CTL_ADD, descriptor, &event) < 0)
      return fail(fmt::format("can't watch the child process: {}", strerror(errno)));
  }

  auto deadline = runtime::after(command.timeout);
  for (bool has_ended = false, is_killed = false; !has_ended;) {
    auto next_check = command.may_go_on ? std::min(deadline, runtime::after(between_checks)) : deadline;
    bool is_ready = runtime::wait_for(all, runtime::Event::Readable, is_killed ? runtime::never : next_check);
    ended.timed_out |= !is_ready && next_check == deadline;
    if (!is_killed && (ended.timed_out || must_end(child, command))) {
      is_killed = true;
      pidfd_send_signal(process, SIGKILL, nullptr, 0);
    }
    epoll_event events[3];
    int count = epoll_wait(all, events, 3, 0);
    for (int i = 0; i < count; ++i) has_ended |= events[i].data.fd == process;
    for (Output* output : outputs)
      if (output->ours >= 0 && !output->read_available()) output->ours.reset();
  }
  return {};
}

}  // namespace

Result<ExitResult> run(const Command& command) {
  runtime::assert_no_resource_held();
  Output output = make_output(command.largest_output), error_output = make_output(command.largest_output);
  if (output.theirs < 0 || error_output.theirs < 0)
    return fail(fmt::format("can't create a pipe: {}", strerror(errno)));
  // This thread outlives the program, unless the whole process ends.
  constexpr bool ends_with_thread = true;
  pid_t child =
      TRY(start(command.arguments, {-1, output.theirs, error_output.theirs}, command.limits, ends_with_thread));
  output.theirs.reset();
  error_output.theirs.reset();

  ExitResult ended;
  auto followed = follow(child, {&output, &error_output}, ended, command);
  if (!followed) kill(child, SIGKILL);
  siginfo_t info{};
  waitid(P_PID, child, &info, WEXITED);
  TRY(followed);
  ended.code = info.si_status;
  ended.by_signal = info.si_code != CLD_EXITED;
  output.keep_end();
  error_output.keep_end();
  ended.output = std::move(output.text);
  ended.error_output = std::move(error_output.text);
  return ended;
}

Result<ChildProcess> ChildProcess::start(std::vector<std::string> arguments) {
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) < 0)
    return fail(fmt::format("can't create a socket pair: {}", strerror(errno)));
  ChildProcess child(0, ends[0]);
  Descriptor theirs(ends[1]);
  fcntl(ends[0], F_SETFL, O_NONBLOCK);
  child.process_ = TRY(process::start(arguments, {theirs, theirs, -1}, {}, false));
  return child;
}

Usage ChildProcess::usage() const { return usage_of(process_); }

void ChildProcess::set_limits(const Limits& limits) const {
  set_limits_of(process_, {usage().cpu_time + limits.cpu_time, limits.file_size});
}

ChildProcess::~ChildProcess() {
  if (socket_ >= 0) close(socket_);
  if (process_ <= 0) return;
  kill(process_, SIGKILL);
  // Lets other tasks run in the meantime, because freeing a lot of memory takes a while.
  if (Descriptor process(pidfd_open(process_, 0)); process >= 0) runtime::wait_for(process, runtime::Event::Readable);
  waitpid(process_, nullptr, 0);
}

std::string ExitResult::status() const {
  if (!by_signal) return fmt::format("exit status: {}", code);
  const char* name = sigabbrev_np(code);
  return name ? fmt::format("signal: {} (SIG{})", code, name) : fmt::format("signal: {}", code);
}

}  // namespace process
