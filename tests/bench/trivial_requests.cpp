// Compares a trivial route of lib/http_server with the same response from Boost.Beast alone, with one event loop per
// thread.
#include <boost/asio/ip/tcp.hpp>
#include <boost/beast/core.hpp>
#include <boost/beast/http.hpp>
#include <thread>

#include "lib/http_server/http_server.h"
#include "tests/bench/measure.h"

namespace asio = boost::asio;
namespace beast = boost::beast;
using asio::ip::tcp;

// Gives both servers the same number of threads, so that the comparison is about the work per
// request. Both run in this process on ports of their own, and wrk loads them from outside. On the
// Beast side, one thread accepts connections and deals them out to the loops, where a Session
// alternates between read() and write().
static constexpr unsigned threads = 4;

// Lives as long as a pending operation holds its shared_ptr. After an error, or a response without
// keep-alive, no new operation starts, so the session is destroyed and its socket closes.
struct Session : std::enable_shared_from_this<Session> {
  explicit Session(tcp::socket socket) : socket(std::move(socket)) {}

  void read() {
    // Drops the fields of the previous request. The buffer is kept, because it may already hold
    // bytes of the next one.
    request = {};
    beast::http::async_read(socket, buffer, request, [self = shared_from_this()](beast::error_code error, size_t) {
      if (!error) self->write();
    });
  }

  void write() {
    response = {beast::http::status::ok, request.version()};
    response.set(beast::http::field::content_type, "text/plain");
    response.keep_alive(request.keep_alive());
    response.body() = "hello";
    // Derives Content-Length from the body, so it must come after the body is set.
    response.prepare_payload();
    beast::http::async_write(socket, response, [self = shared_from_this()](beast::error_code error, size_t) {
      if (!error && self->response.keep_alive()) self->read();
    });
  }

  tcp::socket socket;
  beast::flat_buffer buffer;
  beast::http::request<beast::http::string_body> request;
  beast::http::response<beast::http::string_body> response;
};

static void serve_with_beast(tcp::acceptor& acceptor) {
  std::vector<std::unique_ptr<asio::io_context>> loops;
  for (unsigned i = 0; i < threads; ++i) {
    // The loops are held by pointer, so the reference that the thread captures stays valid when
    // the vector grows.
    auto& loop = *loops.emplace_back(std::make_unique<asio::io_context>(1));
    std::thread([&loop] {
      // Without the guard, run() would return at once, as the loop has no work yet.
      auto work = asio::make_work_guard(loop);
      loop.run();
    }).detach();
  }
  for (size_t turn = 0;; ++turn) {
    auto& loop = *loops[turn % loops.size()];
    tcp::socket socket(loop);
    acceptor.accept(socket);
    socket.set_option(tcp::no_delay(true));
    // Starts the session on the loop's own thread. As one thread runs each loop, the handlers of a
    // session never overlap and need no lock.
    asio::post(loop, [session = std::make_shared<Session>(std::move(socket))] { session->read(); });
  }
}

// Measures with wrk, whose clients need little processor time.
static double requests_per_second(const std::string& address) {
  auto command = fmt::format("wrk --threads 4 --connections 64 --duration 2 http://{}/", address);
  FILE* output = popen(command.c_str(), "r");
  check(output, "wrk");
  std::string text(4096, '\0');
  text.resize(fread(text.data(), 1, text.size(), output));
  // wrk exits with 0 even if responses failed, but then prints a "Non-2xx" line, so both are
  // checked.
  check(pclose(output) == 0 && text.find("Non-2xx") == text.npos, text);
  constexpr std::string_view before = "Requests/sec:";
  return std::atof(text.c_str() + text.find(before) + before.size());
}

int main() {
  http::Router router;
  router.add({"GET", "/", [](http::Request&) {
                return http::Response{.headers = {{"Content-Type", "text/plain"}}, .body = "hello"};
              }});
  auto server = http::Server::bind({.address = "127.0.0.1:0", .workers = threads}, router);
  check(server.has_value(), "bind");
  std::thread([&] { server->run(); }).detach();

  asio::io_context accepting;
  tcp::acceptor acceptor(accepting, {asio::ip::address_v4::loopback(), 0});
  auto beast_address = fmt::format("127.0.0.1:{}", acceptor.local_endpoint().port());
  std::thread([&] { serve_with_beast(acceptor); }).detach();

  compare(
      "requests/s of a trivial route; a bare Beast loop", 0.85, [&] { return requests_per_second(server->address()); },
      [&] { return requests_per_second(beast_address); });
  // _Exit doesn't flush the output buffers.
  std::fflush(stdout);
  std::_Exit(0);  // because both servers would run forever
}
