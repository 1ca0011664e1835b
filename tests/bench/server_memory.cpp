// server_memory [GIGABYTES]: measures how much memory a server needs for 10,000 idle keep-alive connections, for 2,000
// requests that wait five seconds, and for an upload, and how quickly it responds to other requests meanwhile.
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <csignal>
#include <fstream>

#include "lib/http_server/http_server.h"
#include "lib/runtime/runtime.h"
#include "tests/bench/measure.h"

using Clock = std::chrono::steady_clock;

// Builds the routes that the forked server offers to the measurements. The parent plays the
// clients over plain blocking sockets and reads the child's memory from /proc. An upload goes to
// /form first; then idle connections are opened with /deep, the slow requests go to /wait, and the
// quick ones to / are timed while those wait.
static http::Router routes() {
  http::Router router;
  router.add({"GET", "/", [](http::Request&) { return http::Response{.body = "hello"}; }});
  // Uses as much stack as queries and JSON do.
  router.add({"GET", "/deep", [](http::Request&) {
                char stack[64 * 1024];
                memset(stack, 1, sizeof stack);
                // Tells the compiler that the array is read; otherwise it could drop the memset,
                // and the stack pages would stay untouched.
                asm volatile("" : : "r"(stack) : "memory");
                return http::Response{};
              }});
  // Simulates a request that waits for a provider.
  router.add({"GET", "/wait", [](http::Request&) {
                // Thousands of these overlap on 4 workers, so a sleep that held its worker would
                // stall the quick requests too.
                runtime::sleep_for(std::chrono::seconds(5));
                return http::Response{};
              }});
  router.add({"POST", "/form", [](http::Request& request) {
                auto parts = request.read_form();
                return parts ? http::Response{.body = fmt::format("{} bytes", parts->front().size)}
                             : http::Response{.status = parts.error().status()};
              }});
  return router;
}

// Runs the server in a separate process, so that only its own memory is measured.
class ServerProcess {
 public:
  ServerProcess() {
    // Binding before the fork gives both processes the same socket and lets the parent read the
    // chosen port.
    auto server = http::Server::bind({.address = "127.0.0.1:0", .workers = 4}, routes());
    check(server.has_value(), "bind");
    address_ = server->address();
    process_ = fork();
    if (process_ != 0) return;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    server->run();
    // The child must not return into main and run the measurements itself. Its process_ is 0, and
    // kill() with 0 would signal the whole process group.
    _exit(0);
  }
  ~ServerProcess() {
    kill(process_, SIGKILL);
    waitpid(process_, nullptr, 0);
  }

  int connect() const { return connect_to(address_); }

  // Returns the current memory by default, or with "VmHWM:" the peak since reset_peak().
  double megabytes(std::string_view which = "VmRSS:") const {
    std::ifstream status(fmt::format("/proc/{}/status", process_));
    // A line such as "VmRSS:   20480 kB" gives 20: stod skips the blanks, stops before the unit,
    // and the kilobytes are divided by 1024. The result is 0 if no line matches.
    for (std::string line; getline(status, line);)
      if (line.starts_with(which)) return std::stod(line.substr(which.size())) / 1024;
    return 0;
  }
  // Writing 5 makes the kernel lower VmHWM to the current memory.
  void reset_peak() const { std::ofstream(fmt::format("/proc/{}/clear_refs", process_)) << 5; }

 private:
  std::string address_;
  pid_t process_;
};

static void send_all(int client, std::string_view bytes) {
  while (!bytes.empty()) {
    ssize_t sent = send(client, bytes.data(), bytes.size(), 0);
    check(sent > 0, "send");
    bytes.remove_prefix(sent);
  }
}

static void ask(int client, std::string_view path) {
  send_all(client, fmt::format("GET {} HTTP/1.1\r\nHost: localhost\r\n\r\n", path));
}

// Takes the answer with one recv, which suits the short responses here. It must follow ask() on
// the same connection before the next ask(), or answers would be mixed up.
static void read_answer(int client) {
  char answer[4096];
  ssize_t count = recv(client, answer, sizeof answer, 0);
  check(count > 0 && std::string_view(answer, count).starts_with("HTTP/1.1 200"), "answer");
}

static void measure_connections(const ServerProcess& server) {
  std::vector<int> idle(10'000), waiting(2'000);
  for (int& client : idle) {
    ask(client = server.connect(), "/deep");
    read_answer(client);
  }
  sleep(2);
  // Comes after the connections are open and have rested, so that the peak leaves out what opening
  // them needed.
  server.reset_peak();
  auto start = Clock::now();
  for (int& client : waiting) ask(client = server.connect(), "/wait");

  std::vector<double> milliseconds;
  // Ends a second before the first slow request can be answered, because start precedes all of
  // them. So every timed request runs while all 2,000 wait.
  while (Clock::now() - start < std::chrono::seconds(4)) {
    auto asked = Clock::now();
    int client = idle[milliseconds.size() % idle.size()];
    ask(client, "/");
    read_answer(client);
    milliseconds.push_back(std::chrono::duration<double, std::milli>(Clock::now() - asked).count());
  }
  for (int client : waiting) read_answer(client);
  std::ranges::sort(milliseconds);
  print_limit("MB of memory for 10,000 idle connections, 2,000 slow requests", server.megabytes("VmHWM:"), 500);
  // Needs the sorted list: of 1,000 samples it takes index 990, which leaves nine slower or equal
  // ones above it.
  print_limit("ms for 99 % of other requests meanwhile", milliseconds[milliseconds.size() * 99 / 100], 5);
  for (int client : idle) close(client);
  for (int client : waiting) close(client);
}

static void measure_upload(const ServerProcess& server, uint64_t gigabytes) {
  constexpr std::string_view head = "--b\r\nContent-Disposition: form-data; name=a; filename=a\r\n\r\n",
                             end = "\r\n--b--";
  const std::string piece(1 << 20, 'x');
  uint64_t pieces = gigabytes << 10;
  double before = server.megabytes();
  server.reset_peak();
  int client = server.connect();
  // The announced length must match the bytes sent below. For 1 GiB it is 59 + 1,024 * 1,048,576 +
  // 7 = 1,073,741,890.
  send_all(client, fmt::format("POST /form HTTP/1.1\r\nContent-Type: multipart/form-data; boundary=b\r\n"
                               "Content-Length: {}\r\n\r\n{}",
                               head.size() + pieces * piece.size() + end.size(), head));
  for (uint64_t i = 0; i < pieces; ++i) send_all(client, piece);
  send_all(client, end);
  read_answer(client);
  print_limit(fmt::format("MB of memory for a form of {} GiB", gigabytes), server.megabytes("VmHWM:") - before, 20);
  close(client);
}

int main(int argc, char** argv) {
  // Both processes hold one descriptor for each of the 12,000 connections. The child inherits the
  // limit, so it must be raised before the fork.
  rlimit descriptors;
  getrlimit(RLIMIT_NOFILE, &descriptors);
  descriptors.rlim_cur = descriptors.rlim_max;
  setrlimit(RLIMIT_NOFILE, &descriptors);
  ServerProcess server;
  // Runs first, because memory kept from thousands of connections could hide what the upload adds.
  measure_upload(server, argc > 1 ? std::atoi(argv[1]) : 1);
  measure_connections(server);
}
