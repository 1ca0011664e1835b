// What 10,000 idle keep-alive connections and 2,000 requests that wait five seconds cost a plain_server, and how
// quickly it answers others meanwhile.
//   many_connections PORT SERVER_PID
#include <arpa/inet.h>
#include <sys/resource.h>
#include <unistd.h>

#include <chrono>
#include <fstream>

using Clock = std::chrono::steady_clock;

// Connects to this machine only. Any failure ends the program, as fewer connections would falsify
// the figures.
static int connected(uint16_t port) {
  int client = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}};
  if (client < 0 || connect(client, reinterpret_cast<sockaddr*>(&address), sizeof address) < 0) {
    perror("connect");
    exit(1);
  }
  return client;
}

static void ask(int client, std::string_view path) {
  // HTTP/1.1 keeps a connection open unless told otherwise, so no header is needed for that.
  auto request = fmt::format("GET {} HTTP/1.1\r\nHost: localhost\r\n\r\n", path);
  if (send(client, request.data(), request.size(), 0) != ssize_t(request.size())) exit(1);
}

static void read_answer(int client) {
  char answer[4096];
  // Zero means that the server has closed the connection, which counts as a failure too.
  if (recv(client, answer, sizeof answer, 0) <= 0) exit(1);
}

static double resident_megabytes(const char* process) {
  std::ifstream status(fmt::format("/proc/{}/status", process));
  // The line looks like "VmRSS: 20480 kB". stod skips the blanks after the six-character label and
  // stops at the unit, so this gives 20 MB.
  for (std::string line; getline(status, line);)
    if (line.starts_with("VmRSS:")) return std::stod(line.substr(6)) / 1024;
  return 0;
}

int main(int, char** arguments) {
  // Raises the soft limit to the hard one, because 12,000 sockets are open at the same time.
  rlimit descriptors;
  getrlimit(RLIMIT_NOFILE, &descriptors);
  descriptors.rlim_cur = descriptors.rlim_max;
  setrlimit(RLIMIT_NOFILE, &descriptors);
  auto port = static_cast<uint16_t>(atoi(arguments[1]));
  double before = resident_megabytes(arguments[2]);

  std::vector<int> idle(10'000), waiting(2'000);
  // Each connection makes one request first, so the memory figure includes what the server keeps
  // after an answer.
  for (int& client : idle) {
    client = connected(port);
    ask(client, "/deep");
    read_answer(client);
  }
  // Lets the server settle before its memory is read.
  sleep(2);
  double with_idle = resident_megabytes(arguments[2]);
  auto start = Clock::now();
  // Sends without reading, so all these requests stay open together.
  for (int& client : waiting) ask(client = connected(port), "/wait");

  std::vector<double> milliseconds;
  double most = 0;
  // Stops after four seconds, while the requests that take five are still waiting.
  while (Clock::now() - start < std::chrono::seconds(4)) {
    auto asked = Clock::now();
    // Goes through the idle connections in turn, so the times include waking ones that have been
    // quiet.
    int client = idle[milliseconds.size() % idle.size()];
    ask(client, "/");
    read_answer(client);
    milliseconds.push_back(std::chrono::duration<double, std::milli>(Clock::now() - asked).count());
    // Reads the memory after answers 1, 1001, 2001 and so on, outside the timed span.
    if (milliseconds.size() % 1000 == 1) most = std::max(most, resident_megabytes(arguments[2]));
  }
  // Makes sure that every waiting request is answered in the end.
  for (int client : waiting) read_answer(client);
  // Sorting turns positions into percentiles: of 50,000 times, number 25,000 is the median and
  // number 49,500 the 99 % mark.
  std::ranges::sort(milliseconds);
  fmt::print(
      "resident: {:.0f} MB at first, {:.0f} MB with 10,000 idle connections, {:.0f} MB with 2,000 waiting requests\n",
      before, with_idle, most);
  fmt::print(
      "meanwhile {} other requests one after another: median {:.3f} ms, 99 % under {:.3f} ms, longest {:.1f} ms\n",
      milliseconds.size(), milliseconds[milliseconds.size() / 2], milliseconds[milliseconds.size() * 99 / 100],
      milliseconds.back());
}
