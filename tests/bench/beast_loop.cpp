// The yardstick for lib/http_server: Boost.Beast alone, an event loop a thread, one answer for every request.
//   beast_loop PORT THREADS
#include <boost/asio/ip/tcp.hpp>
#include <boost/beast/core.hpp>
#include <boost/beast/http.hpp>
#include <thread>

namespace asio = boost::asio;
namespace beast = boost::beast;
namespace http = beast::http;
using asio::ip::tcp;

// One connection, alternating between read and write. Each pending operation holds a shared_ptr to
// the session. After an error or a last response no new operation starts, so the session is
// destroyed and its socket closes.
struct Session : std::enable_shared_from_this<Session> {
  explicit Session(tcp::socket socket) : socket(std::move(socket)) {}

  void read() {
    // Clears what the previous request left behind. The buffer is kept, because it may already
    // hold the start of the next request.
    request = {};
    http::async_read(socket, buffer, request, [self = shared_from_this()](beast::error_code error, size_t) {
      if (!error) self->write();
    });
  }

  void write() {
    response = {http::status::ok, request.version()};
    response.set(http::field::content_type, "text/plain");
    response.keep_alive(request.keep_alive());
    response.body() = "hello";
    // Sets Content-Length from the body, so it must come after the body is assigned.
    response.prepare_payload();
    http::async_write(socket, response, [self = shared_from_this()](beast::error_code error, size_t) {
      if (!error && self->response.keep_alive()) self->read();
    });
  }

  tcp::socket socket;
  beast::flat_buffer buffer;
  http::request<http::string_body> request;
  http::response<http::string_body> response;
};

int main(int, char** arguments) {
  auto port = static_cast<uint16_t>(atoi(arguments[1]));
  std::vector<std::unique_ptr<asio::io_context>> loops;
  // The hint 1 tells Asio that only one thread runs each loop.
  for (int i = 0; i < atoi(arguments[2]); ++i) loops.push_back(std::make_unique<asio::io_context>(1));
  std::vector<std::thread> threads;
  for (auto& loop : loops)
    threads.emplace_back([&loop] {
      // Without the guard, run would return at once, as there is no connection yet.
      auto work = asio::make_work_guard(*loop);
      loop->run();
    });

  asio::io_context accepting;
  tcp::acceptor acceptor(accepting, {tcp::v4(), port});
  for (size_t turn = 0;; ++turn) {
    // Deals out connections in turn: with 4 threads, connections 0, 4 and 8 go to the first loop.
    auto& loop = *loops[turn % loops.size()];
    tcp::socket socket(loop);
    acceptor.accept(socket);
    socket.set_option(tcp::no_delay(true));
    // Starts the session on its loop's own thread, where all its handlers run, so it needs no
    // lock.
    asio::post(loop, [session = std::make_shared<Session>(std::move(socket))] { session->read(); });
  }
}
