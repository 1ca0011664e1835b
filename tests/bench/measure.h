#pragma once
// Shared by all benchmarks. Each prints rows of the table that ./dev bench shows.
#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <unistd.h>

#include <cstdlib>
#include <latch>
#include <thread>

inline void check(bool good, std::string_view what) {
  if (good) return;
  fmt::print(stderr, "failed: {}\n", what);
  std::_Exit(1);
}

// Prints a measured value next to a yardstick from the same run. If `wanted` is given, also says whether the ratio of
// the two reaches it.
inline void print_ratio(std::string_view what, double measured, double yardstick, std::optional<double> wanted) {
  double ratio = measured / yardstick;
  auto verdict = wanted ? fmt::format("  {} {}", ratio >= *wanted ? "good, at least" : "POOR, not even", *wanted) : "";
  fmt::print("{:<64}{:>12.0f}{:>12.0f}{:>8.2f}{}\n", what, measured, yardstick, ratio, verdict);
}

inline void print_limit(std::string_view what, double measured, double limit) {
  fmt::print("{:<64}{:>12.1f}{:>12}{:>8}  {} {}\n", what, measured, "", "",
             measured < limit ? "good, under" : "POOR, over", limit);
}

template <class T>
T median(std::vector<T> values) {
  std::ranges::sort(values);
  return values[values.size() / 2];
}

// Measures both sides alternately, because other work on the machine would otherwise distort the comparison.
template <class Measure, class Yardstick>
void compare(std::string_view what, std::optional<double> wanted, Measure&& measure, Yardstick&& yardstick) {
  constexpr int rounds = 7;
  std::vector<double> measured, compared;
  for (int round = 0; round < rounds; ++round) {
    measured.push_back(measure());
    compared.push_back(yardstick());
  }
  print_ratio(what, median(measured), median(compared), wanted);
}

// Sends a request and waits for the response. Each call gets a different number.
using Ask = std::function<void(unsigned number)>;

// Measures how many responses per second 64 clients get in total. Each sends its next request as soon as it has a
// response.
class Clients {
 public:
  Clients(unsigned first_number, std::function<Ask()> connect) : number_(first_number), connect_(std::move(connect)) {}

  double operator()() {
    constexpr unsigned clients = 64;
    std::atomic<bool> is_over = false;
    std::latch connected(clients + 1);
    std::vector<std::jthread> threads;
    for (unsigned i = 0; i < clients; ++i)
      threads.emplace_back([&] {
        auto ask = connect_();
        connected.arrive_and_wait();
        while (!is_over) ask(number_++);
      });
    connected.arrive_and_wait();
    unsigned before = number_;
    auto start = std::chrono::steady_clock::now();
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    is_over = true;
    threads.clear();
    return (number_ - before) / std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  }

 private:
  std::atomic<unsigned> number_;
  std::function<Ask()> connect_;
};

inline int connect_to(std::string_view address) {
  int client = socket(AF_INET, SOCK_STREAM, 0), on = 1;
  auto port = static_cast<uint16_t>(std::atoi(address.data() + address.rfind(':') + 1));
  sockaddr_in to{.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
  check(connect(client, reinterpret_cast<sockaddr*>(&to), sizeof to) == 0, "connect");
  setsockopt(client, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  return client;
}

// Sends the requests one after another to an HTTP server on this machine, and expects short responses.
inline Ask connect_to_server(const std::string& address, const std::vector<std::string>& requests) {
  int client = connect_to(address);
  std::shared_ptr<void> open(nullptr, [client](void*) { close(client); });
  return [client, open, &requests](unsigned number) {
    const auto& request = requests[number % requests.size()];
    char answer[4096];
    check(send(client, request.data(), request.size(), 0) == ssize_t(request.size()), "send");
    auto got = recv(client, answer, sizeof answer, 0);
    check(got > 0 && std::string_view(answer, got).starts_with("HTTP/1.1 200"), "request");
  };
}
