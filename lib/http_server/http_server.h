#pragma once
// An HTTP/1.1 server whose handlers are plain functions: Response(Request&). Each connection is a separate task.
#include <any>
#include <atomic>
#include <chrono>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "lib/http/headers.h"
#include "lib/result/result.h"

namespace http {

// The reason why a request body could not be read. status() is the HTTP status for the client.
struct BodyError {
  enum class Kind : uint8_t { TooLarge, Incomplete, BadEncoding, BadForm, TimedOut, Storage } kind;
  std::string message;
  int status() const {
    return kind == Kind::TooLarge ? 413 : kind == Kind::TimedOut ? 408 : kind == Kind::Storage ? 500 : 400;
  }
  std::string display() const { return message; }
};

// One part of a multipart form. Small parts are in memory, large ones in a temporary file.
class FormPart {
 public:
  std::string name;
  std::optional<std::string> file_name, content_type;
  uint64_t size = 0;

  Result<std::string> read() const;      // returns the whole content
  Result<std::filesystem::path> file();  // writes the content to a temporary file first if it is in memory

  std::string bytes;                                     // the content, if it is small
  std::shared_ptr<const std::filesystem::path> spooled;  // the file, which is removed with the last copy of the pointer
};

struct FormLimits {
  uint64_t all_parts = 10'737'418'240;  // bytes of content in the whole request
  uint64_t text_parts = 10'485'760;     // bytes of parts without a file name, kept in memory
  size_t in_memory = 1 << 20;           // bytes of files kept in memory; the rest goes to temporary files
  size_t parts = 10'000;
};

class Request {
 public:
  std::string method, target;  // as sent
  std::string path;            // the target up to "?", not decoded
  std::string query;
  Headers headers;
  std::string peer_address;                                           // "10.0.0.7:51200"
  std::vector<std::pair<std::string_view, std::string>> path_values;  // by placeholder, decoded
  std::string_view route;                                             // the pattern that matched, or empty
  // The time at which its first byte arrived.
  std::chrono::steady_clock::time_point began = std::chrono::steady_clock::now();
  const std::atomic<bool>* stopping = nullptr;  // of the server; null in tests without one

  std::optional<std::string_view> header(std::string_view name) const { return headers.get(name); }
  std::string_view path_value(std::string_view placeholder) const;
  // A handler that only waits for something should end then.
  bool server_is_stopping() const { return stopping && *stopping; }

  // Reads the whole body and undoes its content encoding. Fails as soon as the body is larger than the limit.
  Result<std::string, BodyError> read_body(size_t limit);
  Result<std::vector<FormPart>, BodyError> read_form(const FormLimits& limits = {});

  // The connection from which the body is read. Tests can leave `source` empty and set `given_body` instead.
  struct Source;
  std::shared_ptr<Source> source;
  std::string given_body;
};

struct Response {
  int status = 200;
  Headers headers;
  std::string body;
  std::shared_ptr<const std::filesystem::path> file;  // sent instead of the body
  std::any error;                                     // the handler's error, for the middleware around it
};

using Handler = std::function<Response(Request&)>;
// A layer around a handler. It may inspect or change the request, call `next` or not, and inspect or change the
// response.
using Middleware = std::function<Response(Request&, const Handler& next)>;
Handler wrap(std::vector<Middleware> outermost_first, Handler innermost);

// The response to a request for a route's path with a method that has no route.
enum class OtherMethods : uint8_t {
  EmptyHead,   // HEAD gets an empty 200 without calling a handler, the other methods get 405 with Allow
  NotAllowed,  // 405 with Allow, also for HEAD
  NotFound,    // the 404 page
};

struct Route {
  std::string_view method, pattern;  // "/v1/folders/folder/{folder_token}/rename"
  Handler handler;
  OtherMethods others = OtherMethods::EmptyHead;
};

// Finds the route of a request and calls its handler. Fixed segments take precedence over placeholders, regardless of
// the order in which the routes were added.
class Router {
 public:
  Router();
  void add(Route route);  // aborts the program if there is already a route for this method and pattern
  void set_not_found(Handler handler);
  Response operator()(Request& request) const;

 private:
  struct Node;
  std::shared_ptr<Node> root_;
  Handler not_found_;
};

// Compresses responses with zstd, br or gzip, whichever the client prefers, if that makes them smaller.
Middleware compression();

struct ServerSettings {
  std::string address = "0.0.0.0:12345";
  unsigned workers = 8;
  size_t most_connections = 25'000;  // further clients wait until a connection closes
  size_t largest_head = 64 * 1024;
  std::chrono::milliseconds keep_alive = std::chrono::seconds(75), head_timeout = std::chrono::seconds(10),
                            idle_timeout = std::chrono::seconds(30);  // the longest pause within a body or response
};

class Server {
 public:
  static Result<Server> bind(ServerSettings settings, Handler handler);
  Server(Server&&) noexcept;
  ~Server();
  std::string address() const;  // with the actual port if the settings have port 0
  void run();                   // serves until stop()
  // Stops accepting connections and makes run() return once the requests in progress are finished. Connections that
  // remain after the grace period are closed, and run() then returns even if a handler doesn't. May be called from any
  // thread.
  void stop(std::chrono::milliseconds grace = std::chrono::seconds(30));

 private:
  struct State;
  explicit Server(std::shared_ptr<State> state);
  std::shared_ptr<State> state_;
};

// Runs the server until SIGINT, SIGTERM or SIGQUIT.
void run_until_signal(Server& server);

}  // namespace http
