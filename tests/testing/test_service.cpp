#include "tests/testing/test_service.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <random>
#include <thread>

#include "lib/runtime/runtime.h"
#include "tests/testing/eventually.h"

// Returns a port below the range that the system uses for outgoing connections, so that the service can use it again
// after a restart.
static uint16_t free_port() {
  for (std::random_device random;;) {
    uint16_t port = 20000 + random() % 12000;
    sockaddr_in address{
        .sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    int socket = ::socket(AF_INET, SOCK_STREAM, 0);
    bool is_free = bind(socket, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
    close(socket);
    if (is_free) return port;
  }
}

static void shell(const std::string& command) {
  if (std::system(command.c_str()) != 0) throw std::runtime_error("failed: " + command);
}

TestService::TestService(std::string name, const std::vector<std::string>& options) : name_(std::move(name)) {
  std::string folder = "/tmp/lumora-service.XXXXXX";
  if (!mkdtemp(folder.data())) throw std::runtime_error("no temporary folder");
  folder_ = folder;
  auto port = free_port();
  std::ofstream(fmt::format("{}/{}.port", folder_, name_)) << port;
  std::ofstream(fmt::format("{}/{}.options", folder_, name_)) << fmt::format("{}", fmt::join(options, "\n"));
  url_ = name_ == "redis" ? fmt::format("redis://127.0.0.1:{}", port)
                          : fmt::format("mysql://lumora:lumora@127.0.0.1:{}/lumora", port);
  shell(fmt::format("LOCAL_SERVICES_DIR={} setsid ./dev guard {} >/dev/null 2>&1 </dev/null &", folder_, getpid()));
  start();
}

void TestService::run(const char* action) {
  shell(fmt::format("LOCAL_SERVICES_DIR={} ./dev service {} {}", folder_, action, name_));
}

void TestService::suspend() const {
  auto process = send(SIGSTOP);
  // The threads stop a moment later. Until then, they could still respond.
  auto is_suspended = [](const auto& thread) {
    std::string status;
    std::getline(std::ifstream(thread.path() / "stat"), status, '\0');
    return status.contains(") T ");
  };
  auto threads = fmt::format("/proc/{}/task", process);
  if (!eventually([&] { return std::ranges::all_of(std::filesystem::directory_iterator(threads), is_suspended); }))
    throw std::runtime_error("can't suspend " + name_);
}

pid_t TestService::send(int signal) const {
  pid_t process = 0;
  std::ifstream(fmt::format("{}/{}.pid", folder_, name_)) >> process;
  if (process <= 0 || kill(process, signal) != 0) throw std::runtime_error("can't send a signal to " + name_);
  return process;
}

void ask_through_a_restart(TestService& service, const std::function<bool()>& ask) {
  std::atomic<int> good = 0, bad = 0;
  std::atomic<bool> is_over = false;
  // Each failure writes a log line. This many successful calls take long enough that all callers are active again.
  constexpr std::chrono::milliseconds pause(1), pause_after_failure(50);
  constexpr int many = 500, few = 20;
  auto keep_asking = [&] {
    while (!is_over) {
      bool is_good = ask();
      ++(is_good ? good : bad);
      runtime::sleep_for(is_good ? pause : pause_after_failure);
    }
  };
  auto wait_for_more = [](int more, std::atomic<int>& count) {
    auto deadline = runtime::after(std::chrono::seconds(20));
    for (int enough = count + more; count < enough;) {
      if (runtime::Clock::now() > deadline) return ADD_FAILURE() << "the answers stay the same";
      runtime::sleep_for(std::chrono::milliseconds(1));
    }
  };

  runtime::Loop loop;
  std::thread loop_thread([&] { loop.run(); }), plain_thread(keep_asking);
  for (int i = 0; i < 8; ++i) loop.spawn(keep_asking);
  wait_for_more(many, good);
  service.stop();
  wait_for_more(few, bad);
  service.start();
  wait_for_more(many, good);  // calls that began before the restart have ended by now
  int bad_before = bad;
  wait_for_more(many, good);
  EXPECT_EQ(bad, bad_before);

  is_over = true;
  loop.stop();
  loop_thread.join();
  plain_thread.join();
}
