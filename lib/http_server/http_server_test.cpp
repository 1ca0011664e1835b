/*
 * Drives a real server over loopback sockets and checks the exact bytes that come back. A test
 * typically starts a server on its own thread, sends handwritten requests through raw clients and
 * compares what arrives before the server closes the connection or an expected ending appears.
 * Handlers run on the server's side, so they report to the test through captured atomics and
 * flags, which have to outlive the server. Time limits are often shortened in the settings, and
 * sleeps are chosen relative to them, so the two must be changed together.
 */
#include "lib/http_server/http_server.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <csignal>
#include <fstream>
#include <random>
#include <thread>

#include "lib/http_server/held_memory.h"
#include "lib/runtime/fair_semaphore.h"
#include "tests/testing/eventually.h"

using namespace std::chrono_literals;
using runtime::Clock;

namespace {

// Serves from construction until stop() or destruction. Variables that the handler captures by
// reference must be declared before this object, so that the destructor has joined the thread
// before they go away.
class RunningServer {
 public:
  // The address and the number of workers in `settings` are overwritten. Port 0 lets the system
  // choose a free port, so clients have to ask port() for it.
  explicit RunningServer(http::Handler handler, http::ServerSettings settings = {}) {
    settings.address = "127.0.0.1:0";
    settings.workers = 2;
    server_.emplace(*http::Server::bind(settings, std::move(handler)));
    thread_ = std::thread([this] { server_->run(); });
  }
  ~RunningServer() { stop(); }
  // Returns how long it took.
  Clock::duration stop(std::chrono::milliseconds grace = 10s) {
    auto start = Clock::now();
    // A test may stop the server itself, and the destructor then calls this a second time. That
    // call returns zero, because a thread can be joined only once.
    if (!thread_.joinable()) return {};
    server_->stop(grace);
    // run() has returned after this, so the measured time covers the whole shutdown and not just
    // the request for it.
    thread_.join();
    return Clock::now() - start;
  }
  uint16_t port() const {
    auto address = server_->address();
    return static_cast<uint16_t>(std::stoi(address.substr(address.rfind(':') + 1)));
  }

 private:
  std::optional<http::Server> server_;
  std::thread thread_;
};

int open_socket() { return socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0); }

// A client that sends exactly what it is told.
class RawClient {
 public:
  // Accepts a socket that was opened earlier, for the test in which no new descriptor can be
  // opened. A successful connect() only means that the system has queued the connection, not that
  // the server has accepted it.
  explicit RawClient(const RunningServer& server, int socket = open_socket()) : socket_(socket) {
    sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(server.port()), .sin_addr = {htonl(INADDR_LOOPBACK)}};
    // A receive that gets nothing for 10 seconds fails, so a server that hangs leads to a failed
    // expectation instead of a test that never ends. Sending has no such limit.
    timeval patience{.tv_sec = 10};
    setsockopt(socket_, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    EXPECT_EQ(connect(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address), 0) << strerror(errno);
  }
  // Lets a vector of clients grow. The source is left with -1, for which close() in its destructor
  // merely fails, so the connection isn't closed twice.
  RawClient(RawClient&& other) noexcept : socket_(std::exchange(other.socket_, -1)) {}
  ~RawClient() { close(socket_); }

  // Blocks while the buffers are full, and repeats because the system may take only a part of the
  // bytes. True means that the system took them, not that the server read them. MSG_NOSIGNAL turns
  // writing to a closed connection into a false result instead of a signal that ends the program.
  bool send(std::string_view bytes) {
    while (!bytes.empty()) {
      ssize_t count = ::send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
      if (count < 0) return false;
      bytes.remove_prefix(count);
    }
    return true;
  }
  // Closes only the sending direction: the server sees the end of the input, but its response can
  // still be received.
  void send_no_more() { shutdown(socket_, SHUT_WR); }
  void reset() {
    // With a linger time of zero, close() resets the connection instead of ending it in the
    // regular way, as if the client had crashed.
    linger now{.l_onoff = 1, .l_linger = 0};
    setsockopt(socket_, SOL_SOCKET, SO_LINGER, &now, sizeof now);
    close(std::exchange(socket_, -1));
  }
  // Returns what has arrived, at most 64 KiB. An empty string stands for the end of the
  // connection, a reset and the 10 second timeout alike, so tests that must tell these apart also
  // measure the time.
  std::string receive() {
    char piece[65536];
    return {piece, size_t(std::max<ssize_t>(recv(socket_, piece, sizeof piece, 0), 0))};
  }
  // Receives everything until the server closes the connection.
  std::string rest() {
    std::string all;
    for (std::string piece; !(piece = receive()).empty();) all += piece;
    return all;
  }
  // Compares only the end of everything received so far. If a piece has further bytes after `end`,
  // this goes on reading, so it suits the last response that is expected and not one in the middle
  // of a pipeline.
  std::string until(std::string_view end) {
    std::string all;
    for (std::string piece; !all.ends_with(end) && !(piece = receive()).empty();) all += piece;
    return all;
  }

 private:
  int socket_;
};

// Shows in the response what the server understood, for example "POST /b [xyz]". A body of more
// than 100'000 bytes or a malformed one gives the error's status instead, which lets tests observe
// failures of read_body().
http::Response echo(http::Request& request) {
  auto body = request.read_body(100'000);
  if (!body) return {.status = body.error().status(), .body = body.error().message};
  return {.body = fmt::format("{} {} [{}]", request.method, request.path, *body)};
}

// The count includes the descriptor that the iteration itself uses. That cancels out when two
// counts are compared.
size_t open_descriptors() {
  std::filesystem::directory_iterator descriptors("/proc/self/fd");
  return std::distance(begin(descriptors), end(descriptors));
}

// The name depends only on the process, so a second call overwrites the file of the first. The
// caller removes it.
std::string temporary_file(size_t size) {
  auto path = (std::filesystem::temp_directory_path() / fmt::format("http_server_test.{}", getpid())).string();
  std::ofstream(path) << std::string(size, 'f');
  return path;
}

}  // namespace

TEST(HttpServer, KeepsConnectionsAndAnswersPipelinedRequestsInOrder) {
  RunningServer server(echo);
  RawClient client(server);
  // All four requests go out at once. They also cover what must be tolerated: an empty line before
  // a request line, a target with a host, a chunk extension, a blank after a chunk size, a trailer
  // field, and other capitalization of "chunked" and "close". The last request closes the
  // connection, without which rest() would wait for a timeout.
  client.send(
      "GET /a HTTP/1.1\r\nHost: x\r\n\r\n"
      "POST /b?c HTTP/1.1\r\nContent-Length: 3\r\n\r\nxyz\r\n"
      "PUT http://host/c HTTP/1.1\r\nTransfer-Encoding: Chunked\r\n\r\n2;x=y\r\nab\r\n1 \r\nc\r\n0\r\nT: 1\r\n\r\n"
      "HEAD /d HTTP/1.1\r\nConnection: x, Close\r\n\r\n");
  auto answers = client.rest();
  auto first = answers.find("GET /a []"), second = answers.find("POST /b [xyz]"), third = answers.find("PUT /c [abc]");
  // npos is the largest possible value, so a missing first or second answer also breaks the order.
  // Only the third needs its own check.
  EXPECT_TRUE(first < second && second < third && third != answers.npos) << answers;
  EXPECT_TRUE(answers.ends_with("\r\n\r\n")) << answers;
  // A response to HEAD states the length that GET would have had, here 10 for "HEAD /d []", but
  // ends after its head. The search starts at the third body to skip the earlier lengths.
  EXPECT_NE(answers.find("Content-Length: 10\r\n", third), answers.npos) << answers;

  RawClient old(server);
  // HTTP/1.0 closes by default. The first request asks to keep the connection and the second
  // doesn't, so the third must remain unanswered.
  old.send("GET /1 HTTP/1.0\r\nConnection: keep-alive\r\n\r\nGET /2 HTTP/1.0\r\n\r\nGET /3 HTTP/1.0\r\n\r\n");
  answers = old.rest();
  EXPECT_NE(answers.find("GET /2 []"), answers.npos) << answers;
  EXPECT_EQ(answers.find("GET /3 []"), answers.npos) << answers;
}

TEST(HttpServer, ARequestBeginsWithItsFirstByte) {
  Clock::time_point began;
  RunningServer server([&](http::Request& request) {
    began = request.began;
    return http::Response{.body = "."};
  });
  RawClient client(server);
  // The second round covers a connection that is being reused, where the time must not be that of
  // the previous request's end.
  for (int request = 0; request < 2; ++request) {  // the connection exists before either request begins
    std::this_thread::sleep_for(20ms);
    auto start = Clock::now();
    client.send("GET / HTTP/1.1\r\n\r");  // the line break that ends the head may arrive in two pieces
    std::this_thread::sleep_for(200ms);
    auto goes_on = Clock::now();
    client.send("\n");
    EXPECT_TRUE(client.until(".").ends_with("."));
    // Together, these two checks rule out the time at which the connection became idle and the
    // time at which the head was complete. The handler has stored `began` before its response
    // arrives, so it can be read here.
    EXPECT_GE(began, start);
    EXPECT_LT(began, goes_on);
  }
}

// A proxy that interprets one of these requests differently could overlook the second request after it.
TEST(HttpServer, RejectsAmbiguousRequests) {
  std::atomic<int> smuggled = 0;
  RunningServer server([&](http::Request& request) {
    if (request.path == "/smuggled") ++smuggled;
    return echo(request);
  });
  const std::string line = "POST / HTTP/1.1\r\n", chunked = line + "Transfer-Encoding: chunked\r\n\r\n";
  // The longest head that is accepted, 64 KiB with the two line breaks at its end.
  const std::string longest = line + "A: " + std::string(65'536 - line.size() - 7, 'x');
  // Ends a head and adds a valid body, because a malformed one would be rejected in any case.
  const std::string empty_body = "\r\n\r\n0\r\n\r\n";
  // Each request comes with the status it must get. 18446744073709551616 and the chunk size
  // 10000000000000000, which is hexadecimal, are both 2^64 and so one more than 64 bits can hold.
  // The case with a zero byte needs an explicit length, 9, because the string would otherwise end
  // there. Where only the chunks are malformed, the head is valid, so the 400 comes from
  // read_body() by way of echo().
  const std::pair<std::string, std::string_view> cases[] = {
      {line + "Content-Length: 0\r\nContent-Length: 0\r\n\r\n", "400"},
      {line + "Content-Length: 0\r\nTransfer-Encoding: chunked" + empty_body, "400"},
      {line + "Content-Length: +0\r\n\r\n", "400"},
      {line + "Content-Length: 0, 0\r\n\r\n", "400"},
      {line + "Content-Length:\r\n\r\n", "400"},
      {line + "Content-Length: 18446744073709551616\r\n\r\n", "400"},
      {line + "Content-Length: 0x0\r\n\r\n", "400"},
      {line + "Transfer-Encoding: gzip, chunked" + empty_body, "400"},
      {line + "Transfer-Encoding: xchunked" + empty_body, "400"},
      {line + "Transfer-Encoding: \vchunked" + empty_body, "400"},
      {line + "Transfer-Encoding: chunked\r\nTransfer-Encoding: identity" + empty_body, "400"},
      {line + "Transfer-Encoding: chunked\r\nTransfer-Encoding: chunked" + empty_body, "400"},
      {"POST / HTTP/1.0\r\nTransfer-Encoding: chunked" + empty_body, "400"},
      {line + "Content-Length : 0\r\n\r\n", "400"},
      {line + " Content-Length: 0\r\n\r\n", "400"},
      {line + "A: b\r\n Content-Length: 0\r\n\r\n", "400"},
      {line + "A: b\nContent-Length: 0\r\n\r\n", "400"},
      {line + "A: b\rContent-Length: 0\r\n\r\n", "400"},
      {line + std::string("A: \0b\r\n\r\n", 9), "400"},
      {line + "no colon\r\n\r\n", "400"},
      {line + "Host: a\r\nHost: b\r\n\r\n", "400"},
      {"GET / HTTP/1.1\n\n", "400"},
      {"GET  / HTTP/1.1\r\n\r\n", "400"},
      {"GET /\r\n\r\n", "400"},
      {"G(T / HTTP/1.1\r\n\r\n", "400"},
      {"GET host HTTP/1.1\r\n\r\n", "400"},
      {"GET / HTTP/1.2\r\n\r\n", "505"},
      {"PRI * HTTP/2.0\r\n\r\n", "505"},
      {"\x16\x03\x01\x02\r\n\r\n", "400"},
      {longest + "12345\r\n\r\n", "431"},  // one byte too long even without the line breaks
      {chunked + "x\r\n", "400"},
      {chunked + "-1\r\n", "400"},
      {chunked + "10000000000000000\r\n", "400"},
      {chunked + "1\r\nab\r\n0\r\n\r\n", "400"},
      {chunked + "1\na\r\n0\r\n\r\n", "400"},
      {chunked + "1;" + std::string(9000, 'x') + "\r\na\r\n0\r\n\r\n", "400"},
  };
  for (auto& [request, status] : cases) {
    RawClient client(server);
    // The second request follows directly, where a server that misjudged the end of the first one
    // would find it.
    client.send(request + "GET /smuggled HTTP/1.1\r\n\r\n");
    auto answer = client.rest();
    EXPECT_TRUE(answer.starts_with(fmt::format("HTTP/1.1 {} ", status))) << request.substr(0, 200) << '\n' << answer;
    // Exactly one response may arrive. A second status line would mean that the server went on
    // reading after the rejection.
    EXPECT_EQ(answer.find("HTTP/1.1", 1), answer.npos) << request.substr(0, 200) << '\n' << answer;
  }
  EXPECT_EQ(smuggled, 0);
  RawClient client(server);
  // 17 bytes of request line, 3 of "A: ", 65'512 of value and 4 of line breaks make 65'536, which
  // is exactly the default of largest_head.
  client.send(longest + "\r\n\r\n");
  EXPECT_TRUE(client.until("[]").ends_with("POST / []"));
}

TEST(HttpServer, SurvivesRandomlyBrokenRequests) {
  RunningServer server(
      [](http::Request& request) {
        if (auto parts = request.read_form({.text_parts = 1000, .in_memory = 10}))
          return http::Response{.body = "form"};
        // Requests without a readable form end up here, among them the plain GET at the end of the
        // test.
        return echo(request);
      },
      {.head_timeout = 50ms, .idle_timeout = 50ms});
  constexpr std::string_view whole =
      "POST /a%20b?c=d HTTP/1.1\r\nContent-Type: multipart/form-data; boundary=b\r\nTransfer-Encoding: chunked\r\n\r\n"
      "41\r\n--b\r\nContent-Disposition: form-data; name=\"a\"; "
      "filename=\"b\"\r\n\r\nx\r\n10\r\ny123456789abcdef\r\n7\r\n\r\n--b--\r\n0\r\n\r\n"
      "PUT /b HTTP/1.1\r\nContent-Encoding: gzip\r\nContent-Length: 2\r\nExpect: 100-continue\r\n\r\n\x1f\x8b";
  // The fixed seed makes every run use the same sequence of edits, so a failure can be repeated.
  std::mt19937 random(7);
  for (int round = 0; round < 5000; ++round) {
    std::string bytes(whole);
    // Makes one to four edits. Together they erase at most 28 bytes, so `bytes` never becomes
    // empty and `at` is a valid index.
    for (int i = random() % 4; i >= 0; --i) {
      size_t at = random() % bytes.size(), count = random() % 8;
      switch (random() % 4) {
        case 0: bytes[at] = static_cast<char>(random()); break;
        case 1: bytes.erase(at, count); break;
        case 2: bytes.insert(at, bytes.substr(random() % bytes.size(), count)); break;
        // Inserts characters that matter to the parsers. The string has eight of them, one for
        // each value of `count`.
        case 3: bytes[at] = "\r\n:;-0 \""[count]; break;
      }
    }
    RawClient client(server);
    client.send(bytes);
    // In the other rounds the client closes its connection right after sending, which covers
    // clients that vanish at an arbitrary point.
    if (round % 64 == 0) client.rest();  // often waits until the server's timeout
  }
  // A fresh, valid request shows that the server still works after all of this.
  RawClient client(server);
  client.send("GET / HTTP/1.1\r\n\r\n");
  EXPECT_NE(client.until("[]"), "");
}

TEST(HttpServer, ReleasesTheConnectionsOfSlowAndVanishedClients) {
  // Counted before the server starts and compared after the block has destroyed it, so the
  // server's own descriptors have to be gone as well.
  size_t descriptors = open_descriptors();
  {
    std::string large(30'000'000, 'x');
    std::atomic<int> incomplete = 0;
    RunningServer server(
        [&](http::Request& request) {
          if (request.path == "/large") return http::Response{.body = large};
          auto response = echo(request);
          if (response.status != 200) ++incomplete;
          return response;
        },
        {.keep_alive = 300ms, .head_timeout = 200ms, .idle_timeout = 200ms});

    // Sends one byte every 20 ms, far less than the limits of 200 ms, so a check for silence alone
    // wouldn't end this. The body would take 1000 * 20 ms = 20 s. The loop ends when the server
    // closes the connection, or after 5 s so that a failure doesn't hang.
    auto drip = [&](std::string_view beginning) {
      RawClient client(server);
      client.send(beginning);
      auto start = Clock::now();
      while (client.send("x") && Clock::now() - start < 5s) std::this_thread::sleep_for(20ms);
      EXPECT_LT(Clock::now() - start, 2s) << beginning;
    };
    drip("GET / HTTP/1.1\r\nA: ");
    drip("POST / HTTP/1.1\r\nContent-Length: 1000\r\n\r\n");
    // Only the request with the slow body reached the handler. The other one never completed its
    // head.
    EXPECT_EQ(incomplete, 1);

    RawClient silent(server), does_not_read(server), vanishes(server);
    does_not_read.send("GET /large HTTP/1.1\r\n\r\n");
    vanishes.send("POST / HTTP/1.1\r\nContent-Length: 1000\r\n\r\nx");
    vanishes.reset();
    EXPECT_EQ(silent.rest(), "");
    // Receiving the first piece makes sure that the response has begun before the client stops
    // reading.
    size_t first = does_not_read.receive().size();  // now the server is waiting for the client
    std::this_thread::sleep_for(700ms);
    // The server must have given up in the meantime, so only what was already in the buffers
    // arrives.
    EXPECT_LT(first + does_not_read.rest().size(), large.size());
    EXPECT_EQ(incomplete, 2);
    EXPECT_LT(server.stop(), 200ms);  // no connection was left
  }
  EXPECT_EQ(open_descriptors(), descriptors);
}

// Each transfer takes longer than the time limit for pauses.
TEST(HttpServer, ServesClientsThatAreSlowButSteady) {
  const std::string large(60'000'000, 'x');
  auto path = std::make_shared<const std::filesystem::path>(temporary_file(large.size()));
  RunningServer server(
      [&](http::Request& request) -> http::Response {
        if (request.path == "/file") return {.file = path};
        return request.path == "/large" ? http::Response{.body = large} : echo(request);
      },
      {.idle_timeout = 500ms});
  // 700 ms of slowness exceed the idle_timeout of 500 ms, while each pause of 20 ms is well within
  // it.
  constexpr auto pause = 20ms, slow_for = 700ms;

  auto download = [&](std::string_view path) {
    RawClient client(server);
    client.send(fmt::format("GET {} HTTP/1.1\r\nConnection: close\r\n\r\n", path));
    size_t size = 0, next_pause = 0;
    auto slow_until = runtime::after(slow_for);
    for (std::string piece; !(piece = client.receive()).empty(); size += piece.size()) {
      // Pauses once per megabyte and only during the first 700 ms. At most 35 pauses fit into that
      // time, so about 35 of the 60 MB have arrived by then and the transfer can't be over too
      // early.
      if (size < next_pause || Clock::now() > slow_until) continue;
      next_pause = size + 1'000'000;
      std::this_thread::sleep_for(pause);
    }
    // The size includes the head, so a complete response is larger than its body.
    EXPECT_GT(size, large.size()) << path;
  };
  std::thread from_memory(download, "/large"), from_file(download, "/file");

  RawClient client(server);
  client.send("POST / HTTP/1.1\r\nContent-Length: 3500\r\n\r\n");
  // 35 pieces of 100 bytes make up the 3500 bytes, and 35 pauses of 20 ms take at least 700 ms.
  for (int i = 0; i < 35; ++i) {
    std::this_thread::sleep_for(pause);
    client.send(std::string(100, 'x'));
  }
  EXPECT_TRUE(client.until("]").ends_with("x]"));
  // The file may be removed only after both downloads have ended.
  from_memory.join();
  from_file.join();
  std::filesystem::remove(*path);
}

// Some libraries, such as OpenSSL, write to a connection without checking whether the other side has closed it.
TEST(HttpServer, WritingToAClosedConnectionDoesNotEndTheProgram) {
  // Must come before the server starts, because resetting the signal later could undo what the
  // server has set up.
  signal(SIGPIPE, SIG_DFL);  // an earlier test may have changed it
  RunningServer server([](http::Request& request) {
    int ends[2];
    EXPECT_EQ(pipe(ends), 0);
    close(ends[0]);
    // Nobody can read from the pipe anymore, so this write raises SIGPIPE. It must fail with -1
    // instead of ending the process. A plain write() has no flag against the signal, unlike the
    // client's send().
    EXPECT_EQ(write(ends[1], "x", 1), -1);
    close(ends[1]);
    return echo(request);
  });
  RawClient client(server);
  client.send("GET / HTTP/1.1\r\n\r\n");
  EXPECT_NE(client.until("[]"), "");
}

#ifndef __SANITIZE_ADDRESS__  // with sanitizers, tasks are threads, which events don't wake
TEST(HttpServer, ARequestStopsWaitingForAPermitWhenItsClientDisconnects) {
  runtime::FairSemaphore semaphore({.shared = 1});
  std::atomic<int> waiting = 0, given_up = 0;
  RunningServer server([&](http::Request& request) {
    ++waiting;
    auto permit = semaphore.acquire();
    if (!permit) ++given_up;
    return permit ? echo(request) : http::Response{.status = 500};
  });
  // Takes the only permit, so that all six requests have to wait.
  auto held = semaphore.try_acquire();
  std::vector<RawClient> connected, disconnecting;
  for (int i = 0; i < 3; ++i) connected.emplace_back(server), disconnecting.emplace_back(server);
  for (auto& client : connected) client.send("GET /a HTTP/1.1\r\n\r\n");
  for (auto& client : disconnecting) client.send("GET /a HTTP/1.1\r\n\r\n");
  EXPECT_TRUE(eventually([&] { return waiting == 6; }));
  // Neither the end of the client's input nor a further request in the pipeline counts as a
  // disconnection. Both of these clients still want their response.
  connected[1].send_no_more();
  connected[2].send("GET /b HTTP/1.1\r\nConnection: close\r\n\r\n");
  disconnecting[0].reset();
  disconnecting.clear();
  EXPECT_TRUE(eventually([&] { return given_up == 3; }));
  // Gives a request that wrongly stops waiting the time to do so before the permit becomes
  // available.
  runtime::sleep_for(50ms);
  // Each handler returns its permit when it ends, so this one permit serves the remaining requests
  // one after the other.
  held.reset();
  EXPECT_TRUE(connected[0].until("GET /a []").starts_with("HTTP/1.1 200 OK\r\n"));
  EXPECT_TRUE(connected[1].rest().starts_with("HTTP/1.1 200 OK\r\n"));
  EXPECT_TRUE(connected[2].rest().ends_with("GET /b []"));
  EXPECT_EQ(given_up, 3);
}
#endif

// As long as more data is available, reading never waits, and so doesn't let other tasks run unless it yields.
TEST(HttpServer, ABusyClientDoesNotBlockTheOthers) {
  RunningServer server(
      [](http::Request& request) {
        auto parts =
            request.path == "/form" ? request.read_form({.text_parts = UINT64_MAX}) : std::vector<http::FormPart>();
        return http::Response{.status = parts ? 200 : 400, .body = "done."};
      },
      {.head_timeout = 300ms});
  // Both inputs can go on for very long without completing anything: empty lines before a request
  // line, and text before the first boundary of a form.
  const std::string line_ends = "\r\n\r\n",
                    form =
                        "POST /form HTTP/1.1\r\nContent-Type: multipart/form-data; boundary=b\r\n"
                        "Content-Length: 9000000000\r\n\r\npreamble";
  for (const auto& beginning : {line_ends, form}) {
    std::atomic<bool> is_enough = false;
    std::vector<std::thread> busy;
    // Two busy clients, because RunningServer has two workers. If each of them occupied a worker,
    // nobody would be left for the third client.
    for (int loop = 0; loop < 2; ++loop)
      busy.emplace_back([&] {
        RawClient client(server);
        client.send(beginning);
        std::string much;
        for (int i = 0; i < 100'000; ++i) much += line_ends;
        while (!is_enough && client.send(much)) continue;
      });
    std::this_thread::sleep_for(100ms);
    RawClient client(server);
    client.send("GET / HTTP/1.1\r\n\r\n");
    // Empty if the server didn't get around to this client within the 10 seconds of a receive.
    EXPECT_NE(client.until("done."), "") << beginning;
    if (beginning == form) is_enough = true;  // the line ends alone run into head_timeout instead
    for (auto& thread : busy) thread.join();
  }
}

TEST(HttpServer, KeepsNoResponseForAnAddressThatUsesTooMuchMemory) {
  const std::string large(100'000'000, 'x');  // more than the buffers of the sockets can hold
  RunningServer server([&](http::Request&) {
    // Attributes the response to the same caller as the bytes that the test itself holds below.
    runtime::task_values().caller = {"greedy"};
    return http::Response{.body = large};
  });
  runtime::task_values().caller = {"greedy"};
  http::HeldMemory held;
  // The response has about 95 MiB. Together with 400 MiB it must be accepted, and with 512 MiB,
  // about 607 in total, it must not. set() replaces the previous number, so the second round
  // doesn't hold 912 MiB.
  for (uint64_t bytes : {400 << 20, 512 << 20}) {
    ASSERT_TRUE(held.set(bytes));
    RawClient client(server);
    client.send("GET / HTTP/1.1\r\nConnection: close\r\n\r\n");
    EXPECT_EQ(client.rest().size() > large.size(), bytes < 512 << 20);
  }
  // The values belong to the thread that runs the tests, so later tests would otherwise inherit
  // the caller.
  runtime::task_values() = {};
}

TEST(HttpServer, SendsContinueAndCopesWithUnreadBodies) {
  RunningServer server([](http::Request& request) {
    return request.path == "/ignores" ? http::Response{.body = "ignored"} : echo(request);
  });
  RawClient asks(server);
  asks.send("POST /1 HTTP/1.1\r\nExpect: 100-continue\r\nContent-Length: 2\r\n\r\n");
  EXPECT_EQ(asks.until("\r\n\r\n"), "HTTP/1.1 100 Continue\r\n\r\n");
  asks.send("ab");
  EXPECT_NE(asks.until("]").find("POST /1 [ab]"), std::string::npos);
  // This body is too large, so the client needn't send it.
  asks.send("POST /2 HTTP/1.1\r\nExpect: 100-continue\r\nContent-Length: 200000\r\n\r\n");
  auto answer = asks.rest();
  // The answer begins with 413, so no "100 Continue" came before it. The connection has to close,
  // because the server can't know whether the client will still send the body, which would then be
  // taken for the next request.
  EXPECT_TRUE(answer.starts_with("HTTP/1.1 413 ") && answer.find("Connection: close") != answer.npos) << answer;

  RawClient small(server);
  // The handler leaves 10'000 bytes unread. The server must skip them to find the next request on
  // the same connection.
  small.send("POST /ignores HTTP/1.1\r\nContent-Length: 10000\r\n\r\n" + std::string(10'000, 'x') +
             "GET /next HTTP/1.1\r\n\r\n");
  EXPECT_TRUE(small.until("[]").ends_with("\r\n\r\nGET /next []"));

  // The response must arrive even though the client is still sending.
  RawClient large(server);
  large.send("POST /ignores HTTP/1.1\r\nContent-Length: 20000000\r\n\r\n");
  // Closing a connection while data is still arriving can reset it, and a reset may discard a
  // response that the client hasn't read yet. So the server has to take in the rest or wait before
  // it closes.
  EXPECT_TRUE(large.send(std::string(20'000'000, 'x')));
  answer = large.rest();
  EXPECT_TRUE(answer.ends_with("ignored") && answer.find("Connection: close") != answer.npos) << answer;
}

TEST(HttpServer, SendsFilesEmptyResponsesAndErrors) {
  auto path = std::make_shared<const std::filesystem::path>(temporary_file(5'000'000));
  RunningServer server([&](http::Request& request) -> http::Response {
    if (request.path == "/file") return {.file = path};
    if (request.path == "/no_file") return {.file = std::make_shared<const std::filesystem::path>("/nowhere")};
    if (request.path == "/204") return {.status = 204, .body = "never sent"};
    if (request.path == "/304") return {.status = 304, .headers = {{"ETag", "x"}}};
    // The line break in the value must not start a new header. Each of its two characters becomes
    // a space, and the handler's length of 99 gives way to the actual length, 0.
    if (request.path == "/split") return {.headers = {{"Location", "/a\r\nSet-Cookie: b"}, {"Content-Length", "99"}}};
    throw std::runtime_error("on purpose");
  });
  RawClient client(server);
  // All requests share one connection. If a body were sent where none is allowed, as after HEAD or
  // 204, its bytes would appear at the beginning of the next answer and fail that check.
  auto ask = [&](std::string_view line, std::string_view end = "\r\n\r\n") {
    client.send(fmt::format("{} HTTP/1.1\r\n\r\n", line));
    return client.until(end);
  };
  auto answer = ask("GET /file", "ff");
  answer += client.until("f");
  while (answer.size() < 5'000'000) answer += client.receive();
  EXPECT_NE(answer.find("Content-Length: 5000000\r\n"), answer.npos);
  EXPECT_EQ(std::ranges::count(answer, 'f'), 5'000'000);
  EXPECT_NE(ask("HEAD /file").find("Content-Length: 5000000\r\n"), std::string::npos);
  // A file that can't be opened is noticed before the head is sent, so the status can still be 500
  // and the connection remains usable.
  EXPECT_TRUE(ask("GET /no_file").starts_with("HTTP/1.1 500 Internal Server Error\r\nContent-Length: 0\r\n"));
  EXPECT_TRUE(ask("GET /204").starts_with("HTTP/1.1 204 No Content\r\nDate: "));
  EXPECT_TRUE(ask("GET /304").starts_with("HTTP/1.1 304 Not Modified\r\nETag: x\r\nDate: "));
  EXPECT_TRUE(ask("GET /split").starts_with("HTTP/1.1 200 OK\r\nLocation: /a  Set-Cookie: b\r\nContent-Length: 0\r\n"));
  EXPECT_TRUE(ask("GET /throws").starts_with("HTTP/1.1 500 "));
  EXPECT_TRUE(ask("GET /204").starts_with("HTTP/1.1 204 "));
  std::filesystem::remove(*path);
}

TEST(HttpServer, StopsUnderLoadWithoutLosingARequest) {
  RunningServer server([](http::Request& request) {
    if (request.path == "/slow") runtime::sleep_for(400ms);
    return http::Response{.body = "done."};
  });
  RawClient idle(server), slow(server);
  // Lets the server accept both connections, so that the shutdown finds one without a request and
  // one with a request in progress.
  std::this_thread::sleep_for(200ms);
  slow.send("GET /slow HTTP/1.1\r\n\r\n");

  std::atomic<int> answered = 0, lost = 0;
  std::vector<std::thread> clients;
  for (int i = 0; i < 8; ++i)
    clients.emplace_back([&] {
      RawClient client(server);
      for (;;) {
        bool was_sent = client.send("GET / HTTP/1.1\r\n\r\n");
        auto answer = client.until("done.");
        // An answer that is missing or cut off counts as lost, unless the server announced the end
        // in the previous answer, after which the client sends nothing more.
        if (!was_sent || !answer.ends_with("done.")) return void(++lost);
        ++answered;
        if (answer.find("Connection: close") != answer.npos) return;
      }
    });
  std::this_thread::sleep_for(100ms);
  // stop() blocks until the slow request is finished, and the test has to watch the idle
  // connection in the meantime.
  auto stopping = std::thread([&] { EXPECT_LT(server.stop(), 2s); });
  auto start = Clock::now();
  EXPECT_EQ(idle.rest(), "");
  // The idle connection must be closed at once, not together with the slow one, which still has
  // about 300 ms to go.
  EXPECT_LT(Clock::now() - start, 200ms);
  EXPECT_TRUE(slow.rest().ends_with("done."));
  for (auto& client : clients) client.join();
  stopping.join();
  EXPECT_EQ(lost, 0);
  // Makes sure that the server really was under load, as zero lost requests would otherwise mean
  // little.
  EXPECT_GT(answered, 100);
}

TEST(HttpServer, AnIdleConnectionDoesNotDelayTheShutdown) {
  RunningServer server(echo);
  RawClient client(server);
  client.send("GET / HTTP/1.1\r\n\r\n");
  EXPECT_NE(client.until("[]"), "");
  // Far less than the grace period of 10 s and the default keep_alive of 75 s, so the server
  // waited for neither.
  EXPECT_LT(server.stop(), 2s);
  EXPECT_EQ(client.rest(), "");
  // A restarted server can use the port at once. No other program can have taken it, because the closed connection
  // still occupies it.
  EXPECT_TRUE(http::Server::bind({.address = fmt::format("127.0.0.1:{}", server.port())}, echo));
}

// This can only fail on a machine whose /etc/hosts has both addresses.
TEST(HttpServer, ListensAtTheIpv4AddressOfLocalhost) {
  EXPECT_TRUE(http::Server::bind({.address = "localhost:0"}, echo)->address().starts_with("127.0.0.1:"));
}

TEST(HttpServer, AHandlerThatNeverEndsDoesNotDelayTheShutdown) {
  // Static because the handler may still be running when the test has returned, and a local
  // variable would be gone by then.
  static std::atomic<bool> is_running = false;
  RunningServer server([](http::Request&) {
    is_running = true;
    runtime::sleep_for(1h);
    return http::Response{};
  });
  RawClient client(server);
  client.send("GET / HTTP/1.1\r\n\r\n");
  while (!is_running) std::this_thread::sleep_for(1ms);
  // After the 50 ms of grace, run() must return although the handler sleeps for an hour.
  EXPECT_LT(server.stop(50ms), 3s);
  EXPECT_EQ(client.rest(), "");
}

TEST(HttpServer, NewConnectionsWaitWhileTooManyAreOpen) {
  RunningServer server(echo, {.most_connections = 1});
  auto ask = [](RawClient& client) {
    client.send("GET / HTTP/1.1\r\n\r\n");
    return client.until("[]");
  };
  // Optional, so that the connection can be closed in the middle of the test.
  std::optional<RawClient> first(server);
  EXPECT_NE(ask(*first), "");
  // Connecting succeeds even though the server has no room, because the system queues the
  // connection. Only the answer has to wait.
  RawClient second(server);
  auto start = Clock::now();
  std::thread soon([&] {
    std::this_thread::sleep_for(100ms);
    first.reset();
  });
  EXPECT_NE(ask(second), "");
  // `start` was taken before the other thread began its 100 ms, so an earlier answer would mean
  // that both connections were served at once.
  EXPECT_GE(Clock::now() - start, 100ms);
  soon.join();
}

TEST(HttpServer, DoesNotSpinWhenDescriptorsRunOut) {
  RunningServer server(echo);
  int socket = open_socket();  // later, another thread could take the last descriptor
  rlimit before;
  getrlimit(RLIMIT_NOFILE, &before);
  // Lowers only the soft limit. The hard limit stays, because an unprivileged process couldn't
  // raise it again at the end.
  rlimit few{.rlim_cur = open_descriptors() + 20, .rlim_max = before.rlim_max};
  setrlimit(RLIMIT_NOFILE, &few);
  std::vector<int> taken;
  // Uses up every remaining descriptor, so the server can't accept the connection that follows.
  for (int descriptor; (descriptor = dup(0)) >= 0;) taken.push_back(descriptor);

  RawClient client(server, socket);
  client.send("GET / HTTP/1.1\r\n\r\n");
  auto cpu_time = clock();
  std::this_thread::sleep_for(300ms);
  // clock() adds up the processor time of all threads. A thread that retried without a pause would
  // use about 300 ms here, and 100 ms are allowed.
  EXPECT_LT(clock() - cpu_time, CLOCKS_PER_SEC / 10);
  for (int descriptor : taken) close(descriptor);
  // The connection was still in the queue, and the server must accept it once descriptors are
  // available again.
  EXPECT_NE(client.until("[]"), "");
  setrlimit(RLIMIT_NOFILE, &before);
}
