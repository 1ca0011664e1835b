/*
 * Runs an HTTP server on one or more event loops with a thread each. bind() opens the listener and
 * creates the loops; run() accepts connections in a task on the first loop and deals them out to
 * all loops in turn. stop() sets the end of the grace period and interrupts the waits, after which
 * the accepting task closes the listener and stops the loops. Meanwhile wait_for_the_end() cuts
 * off clients that take longer than the grace period. The State is shared, so that it can outlive
 * its Server.
 */
#include <netdb.h>
#include <netinet/tcp.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <condition_variable>
#include <csignal>
#include <thread>

#include "lib/http_server/connection.h"
#include "lib/log/log.h"
#include "lib/text/text.h"

namespace http {

namespace {

// The clients' sockets, so that the server can shut them down when the grace period has ended.
class OpenSockets {
 public:
  void add(int socket) {
    std::lock_guard lock(mutex_);
    sockets_.insert(socket);
  }
  // Both steps happen under the lock. The system may reuse the number as soon as it is closed, and
  // add() or cut_off() must not meet the old entry then.
  void close(int socket) {
    std::lock_guard lock(mutex_);
    sockets_.erase(socket);
    ::close(socket);
  }
  size_t count() {
    std::lock_guard lock(mutex_);
    return sockets_.size();
  }
  // Only shuts the sockets down, which ends pending reads and writes. Closing is left to serve(),
  // whose connection still uses the number.
  void cut_off() {
    std::lock_guard lock(mutex_);
    for (int socket : sockets_) shutdown(socket, SHUT_RDWR);
  }

 private:
  std::mutex mutex_;
  std::set<int> sockets_;
};

std::string text_of(const sockaddr_storage& address, socklen_t size) {
  char host[NI_MAXHOST], port[NI_MAXSERV];
  auto* plain = reinterpret_cast<const sockaddr*>(&address);
  if (getnameinfo(plain, size, host, sizeof host, port, sizeof port, NI_NUMERICHOST | NI_NUMERICSERV) != 0) return "";
  return address.ss_family == AF_INET6 ? fmt::format("[{}]:{}", host, port) : fmt::format("{}:{}", host, port);
}

// Call it right after the failure, before another call changes errno.
std::unexpected<Error> system_error() { return fail(strerror(errno)); }

// Splits at the last colon, so "[::1]:80" gives the host "[::1]" and the port "80". An empty host,
// as in ":80", stands for all interfaces, and port 0 lets the system choose a free one.
Result<int> listen_at(std::string_view address) {
  auto colon = address.rfind(':');
  if (colon == address.npos) return fail("the address has no port");
  std::string host(address.substr(0, colon)), port(address.substr(colon + 1));
  // getaddrinfo() would truncate a larger port.
  if (TRY(try_str_to_num(port)) > UINT16_MAX) return fail("the address's port is too large");
  // getaddrinfo() doesn't understand the brackets.
  if (host.starts_with('[') && host.ends_with(']')) host = host.substr(1, host.size() - 2);
  addrinfo wanted{.ai_flags = AI_PASSIVE, .ai_socktype = SOCK_STREAM}, *found = nullptr;
  if (int error = getaddrinfo(host.empty() ? nullptr : host.c_str(), port.c_str(), &wanted, &found))
    return fail(gai_strerror(error));
  // Keeps the head of the list, because `found` may move to a later entry below, and only the head
  // may be freed.
  std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> freed(found, freeaddrinfo);
  // Prefers IPv4 for localhost, because proxies connect to 127.0.0.1, while the name often also means ::1. For another
  // name, the IPv4 address may belong to a router, so that this machine can't listen at it.
  auto* ipv4 = host == "localhost" ? found : nullptr;
  while (ipv4 && ipv4->ai_family != AF_INET) ipv4 = ipv4->ai_next;
  if (ipv4) found = ipv4;

  int socket = ::socket(found->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  if (socket < 0) return system_error();
  int yes = 1;
  // Lets a restarted server bind while old connections at this port are still in TIME_WAIT.
  setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);  // accepted sockets inherit it
  if (bind(socket, found->ai_addr, found->ai_addrlen) < 0 || listen(socket, SOMAXCONN) < 0) {
    // Reads errno before close() can change it.
    auto error = system_error();
    close(socket);
    return error;
  }
  return socket;
}

}  // namespace

// `mutex` guards grace_ends and loops_running. Only the accepting task uses last_complaint, so
// that needs no lock.
struct Server::State : std::enable_shared_from_this<State> {
  Service service;
  // -1 once it is closed, so that ~Server() doesn't close the number again.
  int listener = -1;
  std::string address;
  std::vector<std::unique_ptr<runtime::Loop>> loops;
  OpenSockets sockets;
  runtime::Deadline last_complaint{};

  std::mutex mutex;
  std::condition_variable changed;
  // Absent until stop() is called.
  std::optional<runtime::Deadline> grace_ends;
  unsigned loops_running = 0;

  void wait_for_the_end();
  void accept_connections();
  bool accept_one(size_t turn);
  bool pause_accepting(std::string_view reason);
  void serve(int socket, std::string peer_address);
};

Server::Server(std::shared_ptr<State> state) : state_(std::move(state)) {}
Server::Server(Server&&) noexcept = default;
// A server that was moved from has no state. One that never ran still has its listener open.
Server::~Server() {
  if (state_ && state_->listener >= 0) close(state_->listener);
}

std::string Server::address() const { return state_->address; }

Result<Server> Server::bind(ServerSettings settings, Handler handler) {
  int listener = TRY(listen_at(settings.address));
  auto state = std::make_shared<State>();
  state->listener = listener;
  state->service.settings = std::move(settings);
  state->service.handler = std::move(handler);
  // Asks the system for the address, because with port 0 the settings don't tell the real one.
  sockaddr_storage bound;
  socklen_t size = sizeof bound;
  getsockname(listener, reinterpret_cast<sockaddr*>(&bound), &size);
  state->address = text_of(bound, size);
  // Creates a loop even for 0 workers, since run() uses the first one and accept_one() divides by
  // their number.
  for (unsigned i = 0; i < std::max(1u, state->service.settings.workers); ++i)
    state->loops.push_back(std::make_unique<runtime::Loop>());
  return Server(std::move(state));
}

// Catches exceptions here, so that a failed connection still gives back its socket and doesn't
// disturb the others on its loop.
void Server::State::serve(int socket, std::string peer_address) {
  try {
    Connection(service, socket, std::move(peer_address)).serve();
  } catch (const std::exception& error) { log_error("A connection ended with an exception: {}", error.what()); }
  sockets.close(socket);
}

// Returns false if there is no connection to accept now.
bool Server::State::accept_one(size_t turn) {
  // After the pause this returns true unless the server is stopping, so the caller tries again
  // without waiting for the listener.
  if (sockets.count() >= service.settings.most_connections) return pause_accepting("too many connections are open");
  sockaddr_storage peer;
  socklen_t size = sizeof peer;
  int socket = accept4(listener, reinterpret_cast<sockaddr*>(&peer), &size, SOCK_NONBLOCK | SOCK_CLOEXEC);
  if (socket >= 0) {
    // Added before its task runs, so that it counts towards the limit at once.
    sockets.add(socket);
    // With two loops, turns 0, 1, 2 go to loops 0, 1, 0. The task holds a plain `this`, so the
    // State must live as long as its tasks.
    loops[turn % loops.size()]->spawn([this, socket, address = text_of(peer, size)] { serve(socket, address); });
    return true;
  }
  if (errno == EAGAIN) return false;
  // An aborted connection or a signal is no reason to wait. Other errors, such as a lack of
  // descriptors, would come back at once, so they pause first.
  return errno == ECONNABORTED || errno == EINTR || pause_accepting(strerror(errno));
}

// Waits a moment, so that other connections may end and free descriptors and memory. Returns false if the server is
// stopping.
bool Server::State::pause_accepting(std::string_view reason) {
  constexpr auto pause = std::chrono::milliseconds(50), between_complaints = std::chrono::milliseconds(10'000);
  // Limits the log to one line per 10 seconds, in which there may be about 200 pauses.
  if (runtime::Clock::now() - last_complaint > between_complaints) {
    last_complaint = runtime::Clock::now();
    log_error("Can't accept new connections: {}", reason);
  }
  runtime::sleep_for(pause);
  return !service.stopping;
}

// Accepts connections until the server stops. Clients that have connected before that are still served.
void Server::State::accept_connections() {
  for (size_t turn = 0;;) {
    while (accept_one(turn)) ++turn;
    if (service.stopping) break;
    runtime::wait_for(listener, runtime::Event::Readable);
  }
  close(std::exchange(listener, -1));
  for (auto& loop : loops) loop->stop();
}

void Server::run() {
  State& state = *state_;
  // Ignores the signal with an empty handler, because child processes would inherit SIG_IGN.
  signal(SIGPIPE, [](int) {});
  state.loops.front()->spawn([&] { state.accept_connections(); });
  std::vector<std::thread> threads;
  // Set before the first thread starts, because a loop that ends early already counts it down.
  state.loops_running = state.loops.size();
  for (auto& loop : state.loops)
    threads.emplace_back([&] {
      loop->run();
      std::lock_guard lock(state.mutex);
      --state.loops_running;
      state.changed.notify_all();
    });

  state.wait_for_the_end();
  for (auto& thread : threads) thread.join();
}

// Waits for stop(), then for the loops until the grace period ends, and after the cut-off for one
// more second, in which the tasks can notice their closed connections.
void Server::State::wait_for_the_end() {
  constexpr auto time_to_notice = std::chrono::seconds(1);
  std::unique_lock lock(mutex);
  auto has_ended = [&] { return loops_running == 0; };
  // Doesn't block if stop() was called before run(), since grace_ends is set by then.
  changed.wait(lock, [&] { return grace_ends.has_value(); });
  if (changed.wait_until(lock, *grace_ends, has_ended)) return;
  sockets.cut_off();
  if (changed.wait_for(lock, time_to_notice, has_ended)) return;
  log_warn("The shutdown timed out while requests on {} connections were still in progress", sockets.count());
  // Never destroyed, because something may still try to wake these requests.
  static auto& abandoned = *new std::vector<std::shared_ptr<State>>;
  abandoned.push_back(shared_from_this());
  for (auto& loop : loops) loop->abandon();
}

void Server::stop(std::chrono::milliseconds grace) {
  auto state = state_;  // run() may return, and the server be destroyed, before this function ends
  {
    std::lock_guard lock(state->mutex);
    // A later call changes nothing, not even with a shorter grace period.
    if (state->grace_ends) return;
    state->grace_ends = runtime::after(grace);
  }
  // Set before the waits are interrupted. Otherwise the accepting task could wake, find it unset
  // and wait again.
  state->service.stopping = true;
  for (auto& loop : state->loops) loop->interrupt_waits();
  state->changed.notify_all();
}

// A signal handler may call few functions, but write() is one of them. So it only writes to an
// eventfd, and the stopper thread, which reads from that, calls stop().
void run_until_signal(Server& server) {
  // Static, because a signal handler can't capture variables.
  static int signalled;
  signalled = eventfd(0, EFD_CLOEXEC);
  auto notify = [](int) {
    uint64_t one = 1;
    [[maybe_unused]] auto written = write(signalled, &one, sizeof one);
  };
  for (int number : {SIGINT, SIGTERM, SIGQUIT}) signal(number, notify);
  std::thread stopper([&] {
    uint64_t ignored;
    while (read(signalled, &ignored, sizeof ignored) < 0 && errno == EINTR);
    signal(SIGINT, SIG_DFL);  // a second Ctrl-C ends the program at once
    server.stop();
  });
  server.run();
  // Wakes the stopper if run() has ended without a signal. Otherwise join() would wait forever.
  notify(0);
  stopper.join();
  // Comes before close(), so that a late signal doesn't write to a closed descriptor.
  for (int number : {SIGINT, SIGTERM, SIGQUIT}) signal(number, SIG_DFL);
  close(signalled);
}

}  // namespace http
